#pragma once

#include "zarvo_taskmgr/task.h"

// Moves an NE with its collections from one collector to another.
class ZARVO_API CRemoteCollectorHandler {
public:
    static CRemoteCollectorHandler* getInstance();
    u32 handleMoveOutNEForRemote(const ZarvoCmdMSG&); // also notifies the other collector
    void handleMoveInNEForRemote(const ZarvoCmdMSG&);
};
