#pragma once

#include "bulk_engine/entry/host_records.h"
#include "common/indicator_records.h"
#include "common/mem_pool.h"
#include "zarvo_sdk/export.h"
#include "zarvo_taskmgr/task.h"

#include <atomic>

// The entry points of the bulk collector. A process calls initializeExt after registering, and finalizeColFW after its
// event loop. Its type must be set before its tasks run. Hosts that receive the notifications about deleted devices
// themselves pass them on here, and hosts with several collection modes set them here. Neither applies to this
// installation.

extern "C" {
ZARVO_API int initializeExt(const std::list<StHostCallBack>*); // always 0; failures are logged
ZARVO_API int initialize(const std::list<StHostCallBack>*);    // the same
ZARVO_API int finalizeColFW();
ZARVO_API void setCollectorType(EnCollectorType);
ZARVO_API void setCollectionMode(const std::list<StCollectionMode>&, u32 mode);
ZARVO_API void handleDelDevNotification(ZarvoCmdMSG*); // for deleted devices, with AsnEmsIfDelDevReq
ZARVO_API void handleTransDevDel(ZarvoCmdMSG*);        // the same with AsnResHandsyncReq; sends an answer
}

ZARVO_API int createTaskMgr();  // creates the task managers, the creation table and the static tasks
ZARVO_API bool sendMsgToInit(); // starts loading the stored collections and polling the devices

inline constexpr u16 kBulkCollectorProcess = 3012;
// The last one belongs to the host.
inline constexpr u16 kOperationTaskMgr = 111, kDataTaskMgr = 112, kTrapTaskMgr = 113;
inline constexpr const char* kBulkStatisticsDir = "bulk_statistics"; // where devices upload their files

ZARVO_API extern std::atomic<EnCollectorType> g_enCollectorType;
ZARVO_API extern std::atomic<u16> g_usProcHandle;        // the instance number in the collections of this collector
ZARVO_API extern std::atomic<bool> g_bDLMBulkTrapHandle; // traps are also used for devices that rename their files
ZARVO_API extern CSmartMemPool<4104> g_pBulkColMemPool;
