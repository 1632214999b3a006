#pragma once

#include "zarvo_taskmgr/task.h"

// The connection to the OAM adapter. The plug-in runs in processes of other services, so it has its own task manager.
namespace OAMProxyCommunicator {
// False: the adapter isn't running, there was no answer in time, or the process is ending. Thread-safe.
bool sendSyncMsg(CmdMSG request, std::unique_ptr<CmdMSG>& reply, std::chrono::seconds timeout);
} // namespace OAMProxyCommunicator
