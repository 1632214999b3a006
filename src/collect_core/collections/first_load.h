#pragma once

#include "zarvo_sdk/export.h"
#include "zarvo_taskmgr/cmd_msg.h"

#include <functional>
#include <list>
#include <mutex>

// Of a collector's stored collections, at its start. What needs them, and nobody would repeat, waits.
class ZARVO_API FirstLoad {
public:
    void setDone(bool);
    bool isDone() const;
    bool isPostponed(const ZarvoCmdMSG&, u16 taskMgr);    // true: another task gets it then
    bool isPostponed(const std::function<void()>& again); // true: is called then

private:
    mutable std::mutex m_lock;
    bool m_isDone = false;
    std::list<std::function<void()>> m_postponed; // in the order in which they came
};
