#pragma once

#include "adapter_registry/adapter_interface.h"
#include "pm_common/threads.h"

#include <chrono>
#include <map>
#include <set>

// Who brings in the history files of devices, each with threads of its own.
namespace pw {

struct stFileInfo {                             // a request for the files of one device
    std::string strFilePath;                    // the folder for them
    u32 ulEnqueueMode = 2;                      // 1: behind all that wait, else before them
    u32 ulRetryWaitSec = 120, ulRetryLeft = 1;  // for a file that has not changed yet
    bool bFileNotChanged = false;               // a result
    bool isBehindOthers = false;                // it waits among silent ones
    std::vector<std::string> lstFetched;        // likewise: names
    std::vector<CollectTaskPtr> lstCollectTask; // the first one names the device and its account
};

// Devices in PM mode 1 upload their newest file when asked. Those that were silent the last time, or whose NE manager
// was, come behind all others, in a list of their own.
class CPWGetHisFile : public RequestWorkers<stFileInfo, 2> {
public:
    static constexpr std::size_t kSilent = 1;
    static CPWGetHisFile& getInstance();
    explicit CPWGetHisFile(int threads);
    ~CPWGetHisFile() override { stop(); }

protected:
    void processMsg(stFileInfo&) override;

private:
    using Neighbour = std::pair<CProcID, u32>; // an NE manager, or a device that is reached directly
    static Neighbour neighbourOf(u32 devId);
    static void processFileRequest(stFileInfo&);

    std::mutex m_silentLock;
    std::set<Neighbour> m_silent;
};

// From the others, files are fetched by FTP or SFTP.
class CFtpDeviceLinker : public RequestWorkers<stFileInfo> {
public:
    static CFtpDeviceLinker& getInstance();
    explicit CFtpDeviceLinker(int connections);
    ~CFtpDeviceLinker() override;
    void addRequest(stFileInfo);
    void dropRequests(const std::set<u32>& devIds); // that still wait: newer ones follow

protected:
    void processMsg(stFileInfo&) override;

private:
    void fetch(stFileInfo&);
    void addDueRetries();

    std::mutex m_stateLock;
    std::set<u32> m_served; // a slow device has one connection, however many cycles ask for its files
    std::multimap<std::chrono::steady_clock::time_point, stFileInfo> m_retries;
    CTimerHandlerTask::Registration m_retryTimer;
};

void endHistoryFiles(); // both; who needs one afterwards gets a new one

} // namespace pw
