#pragma once

#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"

// Sets up the IPFPM configurator in a process that is registered; its event loop then serves the commands. The argument
// has no effect, the result is 0.
extern "C" ZARVO_API int initializeIPFPMFW(u16);
