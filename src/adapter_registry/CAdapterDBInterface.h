#pragma once

#include "adapter_registry/adapter_interface.h"
#include "dbgate/dbgate.h"
#include "zarvo_sdk/export.h"

// 0, 0x39000109 without rows, 0x39000103 when the database fails.
class ZARVO_API CAdapterDBInterface {
public:
    // Of a collector type. Of access devices only the library of this choice: 0 DLM, 1 QV, 2 Solvik.
    static u32 loadAdapterInfoFromDatabase(std::vector<StAdapaterInfo>&, EnCollectorType, int choice);
    static u32 getDevTypeIDForAccess(std::list<u32>& devTypeIds, dao::CSqlSession&);
    static u32 updateDevVersion(const _StCollectTaskDetails&, const std::string& version);
};
