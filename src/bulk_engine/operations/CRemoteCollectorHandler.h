#pragma once

#include "zarvo_taskmgr/task.h"

// An NE moves to another collector with its collections.
class ZARVO_API CRemoteCollectorHandler {
public:
    static CRemoteCollectorHandler* getInstance();
    u32 handleMoveOutNEForRemote(const ZarvoCmdMSG&); // and tells the other collector
    void handleMoveInNEForRemote(const ZarvoCmdMSG&);
};
