#pragma once

// What process.h shows, as the application manager sets it.
#include "zarvo_taskmgr/process.h"

void setProcess(CProcID self);
void clearExitFlag(); // for the next life of a process whose application manager was destroyed
