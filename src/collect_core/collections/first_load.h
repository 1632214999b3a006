#pragma once

#include "zarvo_sdk/export.h"
#include "zarvo_taskmgr/cmd_msg.h"

#include <functional>
#include <list>
#include <mutex>

// The loading of a collector's stored collections at its start. Commands that need these and would not be sent again
// are kept until it is done.
class ZARVO_API FirstLoad {
public:
    void setDone(bool);
    bool isDone() const;
    // False: everything is loaded, go on. True: kept, and given to a new task, or called, once it is.
    bool postpone(const ZarvoCmdMSG&, u16 taskMgr);
    bool postpone(const std::function<void()>& again);

private:
    mutable std::mutex m_lock;
    bool m_isDone = false;
    std::list<std::function<void()>> m_postponed; // in the order in which they came
};
