#pragma once

#include "zarvo_sdk/export.h"
#include "zarvo_taskmgr/cmd_msg.h"

#include <functional>
#include <list>
#include <mutex>

// Whether this collector has loaded its stored collections after its start. Until then, this keeps messages that need
// them and would not be sent again.
class ZARVO_API FirstLoad {
public:
    static FirstLoad& getInstance();
    void setDone(bool);
    bool isDone() const;
    // Returns false if everything is loaded: go on. Otherwise returns true, and later passes the message to a new task,
    // or calls `again`.
    bool postpone(const ZarvoCmdMSG&);
    bool postpone(const std::function<void()>& again);

private:
    mutable std::mutex m_lock;
    bool m_isDone = false;
    std::list<std::function<void()>> m_postponed; // in order of arrival
};

// For tasks whose commands all need the stored collections: they wait until these are loaded.
template <class Task> class AfterLoading : public Task {
public:
    using Task::Task;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG* message) override {
        if (!FirstLoad::getInstance().postpone(*message)) Task::ZarvoTaskCmdRecv(message);
    }
};
