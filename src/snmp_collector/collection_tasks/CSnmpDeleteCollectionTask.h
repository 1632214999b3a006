#pragma once

#include "snmp_collector/collection_tasks/CSnmpCollectionTaskOperBase.h"

// Takes collections out of service, with what they have on their devices.
class CSnmpDeleteCollectionTask : public CSnmpCollectionTaskOperBase {
public:
    using CSnmpCollectionTaskOperBase::CSnmpCollectionTaskOperBase;

    u32 deleteSNMPCollection(const DeleteReq&, Answer&) override;
    u32 deleteSNMPCollectionForDeviceUpgrade(const DeleteReq&, Answer&) override; // the upgrade is done
    u32 deleteSNMPCollectionForExport(const DeleteReq&, Answer&) override;        // to the remote PM system

    // Takes down the test of a collection, unless others use it.
    static u32 deleteSLACollectionfromNE(const _stPMCollectionInfo&);
};
