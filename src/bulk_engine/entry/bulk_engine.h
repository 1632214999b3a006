#pragma once

#include "bulk_engine/entry/host_records.h"
#include "common/indicator_records.h"
#include "common/mem_pool.h"
#include "zarvo_sdk/export.h"
#include "zarvo_taskmgr/task.h"

#include <atomic>

// The bulk collector's entry: a process calls initializeExt once it is registered, and finalizeColFW after its event
// loop. What the process is, is set before its tasks run. Hosts that get the notifications of deleted devices
// themselves pass them on here, and those with several collection modes say which; this installation's has neither.

extern "C" {
ZARVO_API int initializeExt(const std::list<StHostCallBack>*); // 0; what fails is logged
ZARVO_API int initialize(const std::list<StHostCallBack>*);    // the same
ZARVO_API int finalizeColFW();
ZARVO_API void setCollectorType(EnCollectorType);
ZARVO_API void setCollectionMode(const std::list<StCollectionMode>&, u32 mode);
ZARVO_API void handleDelDevNotification(ZarvoCmdMSG*); // a device is deleted: AsnEmsIfDelDevReq
ZARVO_API void handleTransDevDel(ZarvoCmdMSG*);        // the same with AsnResHandsyncReq, which is answered
}

ZARVO_API int createTaskMgr();  // task managers, creation table, static tasks
ZARVO_API bool sendMsgToInit(); // has the stored collections loaded and the devices polled

inline constexpr u16 kBulkCollectorProcess = 3012;
inline constexpr u16 kOperationTaskMgr = 111, kDataTaskMgr = 112, kTrapTaskMgr = 113; // the last one is the host's
inline constexpr const char* kBulkStatisticsDir = "bulk_statistics";                  // where devices leave their files

ZARVO_API extern std::atomic<EnCollectorType> g_enCollectorType;
ZARVO_API extern std::atomic<u16> g_usProcHandle;        // the instance that collections of this collector carry
ZARVO_API extern std::atomic<bool> g_bDLMBulkTrapHandle; // files of devices that rename them are told by traps too
ZARVO_API extern CSmartMemPool<4104> g_pBulkColMemPool;
