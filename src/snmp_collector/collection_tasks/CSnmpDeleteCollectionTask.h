#pragma once

#include "snmp_collector/collection_tasks/CSnmpCollectionTaskOperBase.h"

// Takes collections out of service, with what they have on their devices.
class CSnmpDeleteCollectionTask : public CSnmpCollectionTaskOperBase {
public:
    using CSnmpCollectionTaskOperBase::CSnmpCollectionTaskOperBase;

    u32 deleteSNMPCollection(const DeleteReq&, DeleteRsp&) override;
    u32 deleteSNMPCollectionForDeviceUpgrade(const DeleteReq&, DeleteRsp&) override; // the upgrade is done
    u32 deleteSNMPCollectionForExport(const DeleteReq&, DeleteRsp&) override;        // to the remote PM system
};
