#pragma once

// Who this process is, and when it ends.
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"

#include <compare>
#include <stop_token>

struct CProcID { // one process: number and instance ("handle"); instance 0 = any
    u16 procId = 0;
    u16 procHandle = 0;
    auto operator<=>(const CProcID&) const = default;
};
using stProcInfo = CProcID;

ZARVO_API u16 ZarvoGetProcId(); // 0 in a process that never registered
ZARVO_API u16 ZarvoGetProcHandle();
ZARVO_API u16 ZarvoGetDeskId(); // carried in headers, routes nothing

ZARVO_API bool ZarvoIsExit() noexcept;
ZARVO_API void ZarvoSetExitFlag();          // from any thread, but not from a signal handler
ZARVO_API std::stop_token ZarvoExitToken(); // the same flag, for std::condition_variable_any::wait
ZARVO_API void ZarvoRunEventLoop();         // opens the task managers; returns when the exit flag is set
