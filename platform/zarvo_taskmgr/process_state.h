#pragma once

// The application manager sets here what process.h returns.
#include "zarvo_taskmgr/process.h"

void setProcess(CProcID self);
void clearExitFlag(); // for reuse after the application manager was destroyed
