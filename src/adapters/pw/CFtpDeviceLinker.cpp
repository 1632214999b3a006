#include "adapters/pw/CFtpFileManager.h"
#include "adapters/pw/history_files.h"
#include "pm_common/failure.h"

namespace pw {

CFtpDeviceLinker::CFtpDeviceLinker(int connections) {
    CTimerHandlerTask& timers = *CTimerHandlerTask::instance();
    timers.activate(1);
    m_retryTimer = timers.registerForTimer([this] { addDueRetries(); }, 1, 1);
    activate(connections);
}

CFtpDeviceLinker::~CFtpDeviceLinker() {
    m_retryTimer.reset();
    stop();
}

void CFtpDeviceLinker::addRequest(stFileInfo request) {
    const bool isFirst = request.ulEnqueueMode != 1;
    addMsgToQueue(std::move(request), 0, isFirst);
}

void CFtpDeviceLinker::dropRequests(const std::set<u32>& devIds) {
    std::size_t late = 0;
    for (stFileInfo& request : removeFromParsingQueue())
        if (devIds.contains(request.lstCollectTask.front()->ulDevID))
            ++late;
        else
            addMsgToQueue(std::move(request));
    if (late > 0)
        LogProcess::Warn("Files of " + std::to_string(late) +
                         " devices were not fetched within a cycle. A larger MAX_FTP_CONN_COUNT may help");
}

void CFtpDeviceLinker::processMsg(stFileInfo& request) {
    if (request.lstCollectTask.empty()) return LogProcess::Warn("Empty Collect Task List received !!!");
    const u32 devId = request.lstCollectTask.front()->ulDevID;
    {
        const std::lock_guard lock(m_stateLock);
        if (!m_served.insert(devId).second)
            return LogProcess::Warn("Earlier files are still being transferred from device " + std::to_string(devId));
    }
    callLogged("a device's files", [&] { fetch(request); });
    const std::lock_guard lock(m_stateLock);
    m_served.erase(devId);
}

void CFtpDeviceLinker::fetch(stFileInfo& request) {
    if (const u32 code = CFtpFileManager::getDevFileByXFtp(request)) {
        failure(code, "getDevFileByXFtp failed");
        return;
    }
    const std::string& server = request.lstCollectTask.front()->oXFtpConfig.strServerIP;
    if (!request.bFileNotChanged || request.ulRetryLeft == 0)
        return LogProcess::Debug("Add files to CDeviceFileScanner" + server);
    --request.ulRetryLeft;
    const auto due = std::chrono::steady_clock::now() + std::chrono::seconds(request.ulRetryWaitSec);
    const std::lock_guard lock(m_stateLock);
    m_retries.emplace(due, std::move(request));
}

void CFtpDeviceLinker::addDueRetries() {
    const std::lock_guard lock(m_stateLock);
    const auto end = m_retries.upper_bound(std::chrono::steady_clock::now());
    for (auto due = m_retries.begin(); due != end; due = m_retries.erase(due)) {
        LogProcess::Warn("Retry to link the server " + due->second.lstCollectTask.front()->oXFtpConfig.strServerIP);
        addRequest(std::move(due->second));
    }
}

} // namespace pw
