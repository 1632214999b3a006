#pragma once

#include "pm_common/threads.h"

// The timers of this library. They run even if the process doesn't start the general ones.
class CDevStatusTimerHandlerTask : public CTimerHandlerTask {
public:
    static CDevStatusTimerHandlerTask& getInstance() {
        static CDevStatusTimerHandlerTask instance;
        return instance;
    }

private:
    CDevStatusTimerHandlerTask() { activate(1); }
};
