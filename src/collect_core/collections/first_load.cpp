/*
 * Holds back work that arrives before the stored collections are loaded and runs it in setDone.
 * The message form of postpone ends in the function form, whose check and push share one lock with
 * setDone, so nothing is queued once the queue has been emptied.
 */
#include "collect_core/collections/first_load.h"

#include "pm_common/messages.h"
#include "zarvo_taskmgr/task.h"

#include <utility>

FirstLoad& FirstLoad::getInstance() {
    static FirstLoad instance;
    return instance;
}

void FirstLoad::setDone(bool isDone) {
    std::unique_lock lock(m_lock);
    m_isDone = isDone;
    const auto waiting = isDone ? std::exchange(m_postponed, {}) : std::list<std::function<void()>>();
    lock.unlock();
    // Runs without the lock, because this work may itself call postpone or isDone, which lock the
    // same mutex.
    for (const auto& again : waiting) again();
}

bool FirstLoad::isDone() const {
    const std::lock_guard lock(m_lock);
    return m_isDone;
}

bool FirstLoad::postpone(const std::function<void()>& again) {
    const std::lock_guard lock(m_lock);
    if (!m_isDone) m_postponed.push_back(again);
    return !m_isDone;
}

bool FirstLoad::postpone(const ZarvoCmdMSG& message) {
    if (isDone() || !CPMSCommonFunctions::checkUserRightAndTrustDomain(&message)) return false;
    ZarvoCmdMSG copy = message;
    copy.header.dstCmdHandle = 0; // the creation table determines the receiver
    return postpone([copy] { ZarvoAppMgr::Instance()->ZarvoOutSendMsg(copy, 0); });
}
