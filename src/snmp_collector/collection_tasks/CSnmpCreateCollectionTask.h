#pragma once

#include "common/collection_records.h"
#include "common/result_codes.h"
#include "snmp_collector/collection_tasks/CSnmpCollectionTaskOperBase.h"

// Activates collections: what they need on their devices, their rows, and their collect tasks.
class CSnmpCreateCollectionTask : public CSnmpCollectionTaskOperBase {
public:
    using CSnmpCollectionTaskOperBase::CSnmpCollectionTaskOperBase;

    u32 createSNMPCollection(const CreateReq&, CreateRsp&) override;
    u32 createSNMPTestCollection(const CreateReq&, const StReceiverIdentity& client) override;
    // For stored collections, which were already set up.
    static Result createPersistentCollection(const CollectionList&);
};
