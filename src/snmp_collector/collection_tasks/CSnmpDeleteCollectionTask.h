#pragma once

#include "snmp_collector/collection_tasks/CSnmpCollectionTaskOperBase.h"

// Deletes collections, and what they have on their devices.
class CSnmpDeleteCollectionTask : public CSnmpCollectionTaskOperBase {
public:
    using CSnmpCollectionTaskOperBase::CSnmpCollectionTaskOperBase;

    u32 deleteSNMPCollection(const DeleteReq&, DeleteRsp&) override;
    u32 deleteSNMPCollectionForDeviceUpgrade(const DeleteReq&, DeleteRsp&) override; // when the upgrade is complete
    u32 deleteSNMPCollectionForExport(const DeleteReq&, DeleteRsp&) override;        // to the remote PM system
};
