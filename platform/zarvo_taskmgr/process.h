#pragma once

// The identity of this process, and its exit flag.
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"

#include <compare>
#include <stop_token>

struct CProcID { // number and instance ("handle") of a process; instance 0: any
    u16 procId = 0;
    u16 procHandle = 0;
    auto operator<=>(const CProcID&) const = default;
};
using stProcInfo = CProcID;

ZARVO_API u16 ZarvoGetProcId(); // 0 if the process was never registered
ZARVO_API u16 ZarvoGetProcHandle();
ZARVO_API u16 ZarvoGetDeskId(); // only copied to headers, not used for routing

ZARVO_API bool ZarvoIsExit() noexcept;
ZARVO_API void ZarvoSetExitFlag();          // from any thread, but not from a signal handler
ZARVO_API std::stop_token ZarvoExitToken(); // the same flag, for std::condition_variable_any::wait
ZARVO_API void ZarvoRunEventLoop();         // opens the task managers; returns when the exit flag is set
