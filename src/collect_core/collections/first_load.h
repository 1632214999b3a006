#pragma once

#include "zarvo_sdk/export.h"
#include "zarvo_taskmgr/cmd_msg.h"

#include <functional>
#include <list>
#include <mutex>

// Whether a collector has loaded its stored collections after its start. Until then, this keeps messages that need them
// and would not be sent again.
class ZARVO_API FirstLoad {
public:
    void setDone(bool);
    bool isDone() const;
    // Returns false if everything is loaded: go on. Otherwise returns true, and later passes the message to a new task,
    // or calls `again`.
    bool postpone(const ZarvoCmdMSG&, u16 taskMgr);
    bool postpone(const std::function<void()>& again);

private:
    mutable std::mutex m_lock;
    bool m_isDone = false;
    std::list<std::function<void()>> m_postponed; // in order of arrival
};
