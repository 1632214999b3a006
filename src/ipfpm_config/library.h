#pragma once

#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"

// Initialises the IPFPM configurator in a registered process. The process's event loop then handles the commands. The
// argument is ignored, and 0 is returned.
extern "C" ZARVO_API int initializeIPFPMFW(u16);
