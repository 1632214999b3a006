#pragma once

#include "adapter_registry/adapter_interface.h"
#include "dbgate/dbgate.h"
#include "zarvo_sdk/export.h"

// Return 0, rc::NoRows if there are no rows, or rc::QueryFailed if the database fails.
class ZARVO_API CAdapterDBInterface {
public:
    // The adapters of a collector type. For access devices, only the selected library: 0 DLM, 1 QV, 2 Solvik.
    static u32 loadAdapterInfoFromDatabase(std::vector<StAdapaterInfo>&, EnCollectorType, int choice);
    static u32 getDevTypeIDForAccess(std::list<u32>& devTypeIds, dao::CSqlSession&);
    static u32 updateDevVersion(const _StCollectTaskDetails&, const std::string& version);
};
