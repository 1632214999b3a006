/*
 * Writes operation logs under a name that initialize sets once for the whole process. The name
 * sits in a single object behind a mutex, so both functions may be called from several threads.
 */
#include "loggers/operation_log.h"
#include "tracelog/tracelog.h"
#include <mutex>

namespace {

class CLogImpl {
public:
    static CLogImpl& getInstance() {
        static CLogImpl log;
        return log;
    }
    void initialize(const std::string& name) {
        std::lock_guard lock(m_lock);
        m_name = name;
    }
    // Returns a copy, so the lock is not held while the log is written.
    std::string name() const {
        std::lock_guard lock(m_lock);
        return m_name;
    }

private:
    mutable std::mutex m_lock;
    std::string m_name; // empty: not initialised
};

} // namespace

void CLogInterface::initialize(const std::string& name) { CLogImpl::getInstance().initialize(name); }

void CLogInterface::writeOperationLog(const std::string& text) {
    if (const std::string name = CLogImpl::getInstance().name(); !name.empty())
        LogProcess::ForceLog(3, name.c_str(), text);
    else
        LogProcess::Warn("Log Manager is not initialized... initialize the log manager first");
}
