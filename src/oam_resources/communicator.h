#pragma once

#include "zarvo_taskmgr/task.h"

// The way to the OAM adapter. The plug-in lives in processes of others, so it brings a task manager of its own.
namespace OAMProxyCommunicator {
// False: nobody there, no answer in time, or the process ends. Any number of threads may wait at once.
bool sendSyncMsg(CmdMSG request, std::unique_ptr<CmdMSG>& reply, std::chrono::seconds timeout);
} // namespace OAMProxyCommunicator
