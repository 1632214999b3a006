#pragma once

#include "zarvo_sdk/export.h"
#include "zarvo_taskmgr/task.h"

#include <atomic>
#include <memory>

class CRTPScheduleTask;
class CSnmpCollectionSchedule;
class CSnmpStaticMendTask;

// The process: `Bootstrap` runs it, `StopService` stops it from any other thread.
extern "C" ZARVO_API int Bootstrap(int argc, char** argv);
extern "C" ZARVO_API int StopService();

// The parts of Bootstrap, for a process that is already registered. The event loop runs between them.
bool startSnmpCollector();
void finishSnmpCollector(); // stores everything that was collected

bool createCollectorTaskMgr(); // task managers, static tasks, creation table, first commands
void createSnmpPortPool();     // local UDP ports of the SNMP sessions

inline constexpr u16 kSnmpCollectorProcess = 3011;
inline constexpr u16 kCommandTaskMgr = 111, kScheduleTaskMgr = 112;
enum StaticTask : u16 { kCollectionSchedule = 1, kStaticMendTask = 2, kRtpSchedule = 4 };

// Set while the process starts, before any task runs.
extern std::atomic<u32> g_nSnmpColProcHandle; // the instance number in the collections of this collector
extern std::atomic<bool> g_isRemoteCollector;
extern std::shared_ptr<CSnmpCollectionSchedule> g_pSnmpCollectionSchedule;
extern std::shared_ptr<CSnmpStaticMendTask> g_pSnmpStaticMendTask;
extern std::shared_ptr<CRTPScheduleTask> g_pRTPScheduleTask;
