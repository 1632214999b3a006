#pragma once

#include "adapter_registry/adapter_interface.h"
#include "pm_common/threads.h"

#include <chrono>
#include <map>
#include <set>

// The classes that get the history files of devices. Each has its own threads.
namespace pw {

struct stFileInfo {                             // a request for the files of one device
    std::string strFilePath;                    // the folder for them
    u32 ulEnqueueMode = 2;                      // 1: after all waiting requests, otherwise before them
    u32 ulRetryWaitSec = 120, ulRetryLeft = 1;  // if a file has not changed yet
    bool bFileNotChanged = false;               // set by the request
    bool isBehindOthers = false;                // waiting with requests for silent devices
    std::vector<std::string> lstFetched;        // set by the request: names
    std::vector<CollectTaskPtr> lstCollectTask; // the first one identifies the device and its account
};

// Devices in PM mode 1 upload their latest file on request. Requests come last, in a separate list, if the device or
// its NE manager didn't respond to the previous one.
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

// For other devices, files are fetched by FTP or SFTP.
class CFtpDeviceLinker : public RequestWorkers<stFileInfo> {
public:
    static CFtpDeviceLinker& getInstance();
    explicit CFtpDeviceLinker(int connections);
    ~CFtpDeviceLinker() override;
    void addRequest(stFileInfo);
    void dropRequests(const std::set<u32>& devIds); // only waiting ones, which new requests will replace

protected:
    void processMsg(stFileInfo&) override;

private:
    void fetch(stFileInfo&);
    void addDueRetries();

    std::mutex m_stateLock;
    std::set<u32> m_served; // a slow device only has one connection, however many cycles request its files
    std::multimap<std::chrono::steady_clock::time_point, stFileInfo> m_retries;
    CTimerHandlerTask::Registration m_retryTimer;
};

void endHistoryFiles(); // ends both; they are created again on the next use

} // namespace pw
