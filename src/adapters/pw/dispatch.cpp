/*
 * Sorts the tasks of a cycle by the way their devices deliver files, and queues requests for two
 * groups of threads. getPerfData prepares the tasks, filterTasksbasedonSchedulingType splits them
 * into uploads and fetches, and sendForDataCollection passes these to CPWGetHisFile and
 * CFtpDeviceLinker. The work on the files happens later in their threads, so rc::Ok doesn't tell
 * whether a file arrived. A group ID of 0 marks a task for a whole device, other IDs belong to
 * collections.
 */
#include "adapters/pw/adapter.h"
#include "adapters/pw/found_resources.h"
#include "adapters/pw/history_files.h"
#include "adapters/pw/oam_tasks.h"
#include "adapters/pw/settings.h"
#include "bulk_engine/uploads/CxFTPConfigInfo.h"
#include "device_info/polling/device_mgmt.h"
#include "pm_common/clock.h"
#include "pm_common/files.h"

#include <algorithm>
#include <filesystem>

namespace pw {

namespace {

constexpr int kPMMode = 1;

// Devices need the first three minutes of each half-hour to write their files. False: the process is stopping.
bool waitForFiles() {
    constexpr int enough = 180, halfAnHour = 30;
    const std::tm now = CollectClock::instance().now().As_tm();
    // At 14:31:20, 80 seconds of the half-hour have passed, so it waits for another 100. At 14:40
    // the result is -420: the three minutes are already over.
    sleepUnlessStopping(std::chrono::seconds(enough - (now.tm_min % halfAnHour * 60 + now.tm_sec)));
    return !ZarvoIsExit();
}

struct Wanted {
    std::vector<CollectTaskPtr> fetches;                // from the devices' own servers
    std::map<u32, std::vector<CollectTaskPtr>> uploads; // by NE
    bool empty() const { return fetches.empty() && uploads.empty(); }
};

// From devices in PM mode, only files for collections are requested; from the others, all files.
Wanted filterTasksbasedonSchedulingType(const CollectTaskSet& tasks, bool discovers) {
    const bool uploadsAll = discovers && CBulkPWStaticInfo::isSupportDiscoverAll();
    Wanted wanted;
    for (const CollectTaskPtr& task : tasks) {
        const u32 devId = task->ulDevID;
        const bool isOfDevice = task->ulIndiGroupID == 0, hasServer = !task->oXFtpConfig.strServerIP.empty();
        if (CPMSnmpDeviceMgmt::getInstance()->getPMModeStatusforNE(devId) != kPMMode) {
            // A collection's task is dropped here, because the task of the whole device already
            // fetches all its files.
            if (isOfDevice && hasServer) wanted.fetches.push_back(task);
        } else if (!isOfDevice && hasServer) {
            wanted.uploads[devId].push_back(task);
        } else if (!isOfDevice) {
            LogProcess::Warn("File directory is empty for NE_ID = " + std::to_string(devId) + " Request Not sent");
        } else if (uploadsAll) {
            // The task is shared with the caller's set, so the server is replaced in a copy. If no
            // server is found for the device, the task is left out.
            auto toUs = std::make_shared<stCollectionTask>(*task);
            toUs->oXFtpConfig = {}; // contains the device's own server
            if (CxFTPConfigInfo::getXFTPConfg(toUs->oXFtpConfig, devId) == rc::Ok)
                wanted.uploads[devId].push_back(std::move(toUs));
        }
    }
    return wanted;
}

void sendtoFtpLinker(const CollectTaskPtr& task, const std::string& directory, u32 enqueueMode) {
    if (CPMSCommonFunctions::createDir(directory) != 0)
        return LogProcess::Warn("Make directory for collection failed: " + directory);
    std::error_code error;
    std::filesystem::permissions(directory, std::filesystem::perms::owner_all, error);
    if (error) LogProcess::Warn("Failed to give permissions to folder: " + directory);
    // Each task becomes a request of its own, although a request can hold several.
    CFtpDeviceLinker::getInstance().addRequest(
        {.strFilePath = directory, .ulEnqueueMode = enqueueMode, .lstCollectTask = {task}});
}

// If a device's earlier request is still waiting, it is replaced, because it may be for other groups.
void sendToCollHandler(std::map<u32, std::vector<CollectTaskPtr>> devices) {
    CPWGetHisFile& uploads = CPWGetHisFile::getInstance();
    // Both lists are searched, and a request goes back to the list it came from, so a device that
    // didn't respond stays behind the others.
    for (const std::size_t list : {std::size_t{0}, CPWGetHisFile::kSilent})
        for (stFileInfo& waiting : uploads.removeFromParsingQueue(list)) {
            // Extracting removes the device from the map, so that the last loop only adds requests
            // for devices that had none waiting.
            if (const auto device = devices.extract(waiting.lstCollectTask.front()->ulDevID)) {
                const std::vector<CollectTaskPtr>& tasks = device.mapped();
                std::erase_if(waiting.lstCollectTask, [&](const CollectTaskPtr& old) {
                    return std::ranges::any_of(
                        tasks, [&](const CollectTaskPtr& task) { return task->ulIndiGroupID == old->ulIndiGroupID; });
                });
                // New tasks go to the front, because the first one identifies the device's
                // account. If groups 5 and 7 are waiting and 7 and 9 arrive, the request then has
                // 7, 9 and 5, with the new task for 7.
                waiting.lstCollectTask.insert(waiting.lstCollectTask.begin(), tasks.begin(), tasks.end());
            }
            uploads.addMsgToQueue(std::move(waiting), list);
        }
    for (auto& [devId, tasks] : devices) uploads.addMsgToQueue({.lstCollectTask = std::move(tasks)});
}

void sendForDataCollection(const Wanted& wanted, u32 enqueueMode) {
    // Uploads come first because they don't need the local folder: if it can't be created, only
    // the fetches are lost.
    if (!wanted.uploads.empty()) sendToCollHandler(wanted.uploads);
    if (wanted.fetches.empty()) return;
    const std::string base = getAndCreateDirectory();
    if (base.empty()) return LogProcess::Warn("Make directory for collection failed");
    std::set<u32> devIds;
    for (const CollectTaskPtr& task : wanted.fetches) devIds.insert(task->ulDevID);
    // Old requests are dropped for all devices before the first new one is added. Inside the loop
    // below, a device's second task would drop the request just added for its first.
    CFtpDeviceLinker::getInstance().dropRequests(devIds);
    for (const CollectTaskPtr& task : wanted.fetches)
        sendtoFtpLinker(task, base + '/' + std::to_string(task->ulDevID), enqueueMode);
}

} // namespace

// True in every fourth cycle, starting with the first.
bool CPWDataCollectionAdapter::bNeed2handleAutoDiscovery() {
    static const bool isOn = setting("PW_BULK_CONFIG") != 0;
    if (!isOn) {
        LogProcess::Debug("Y1731 Auto Discovery not Enabled !!!!!");
        return false;
    }
    // The counter only advances in cycles for whole devices, and only if discovery is on. Counts
    // 0, 4 and 8 return true.
    return m_cycles++ % 4 == 0;
}

u32 CPWDataCollectionAdapter::getPerfData(const CollectTaskSet& tasks, CDataReportListener&) {
    if (tasks.empty()) return rc::Ok;
    CollectTaskSet known = tasks, unknown;
    bool discovers = false;
    // The first task decides for the whole set, so a set must not mix tasks of collections with
    // tasks of devices.
    if ((*tasks.begin())->ulIndiGroupID != 0) { // they belong to collections
        if (!waitForFiles()) return rc::Ok;
        std::set<u32> devIds;
        for (const CollectTaskPtr& task : tasks) devIds.insert(task->ulDevID);
        CPMSnmpDeviceMgmt::getInstance()->fetchPMModeStatusForNE(devIds); // a new process has not cached them yet
    } else {
        m_oldCycles.delOldY1731Directory();
        discovers = bNeed2handleAutoDiscovery();
        CPWOAMTaskMgr::separateUnknownCollectTasks(known, unknown);
        // Tasks in unknown are therefore requested in one of four cycles at most.
        if (!discovers) unknown.clear();
    }
    const Wanted ofKnown = filterTasksbasedonSchedulingType(known, discovers),
                 ofUnknown = filterTasksbasedonSchedulingType(unknown, discovers);
    if (ofKnown.empty() && ofUnknown.empty()) {
        LogProcess::Warn("Set of Collect tasks are empty setStCollectTaskCollection setOfCollectTask");
        return rc::Ok;
    }
    // This comes before the queues are filled, because their threads may start on a request at
    // once.
    CPWOAMTaskMgr::updateMeasureTypeEndTypeOfCollectTasks();
    constexpr u32 beforeOthers = 2, behindOthers = 1;
    // The mode only matters for fetches: known devices go before the waiting requests, unknown
    // ones after them. Uploads ignore it.
    sendForDataCollection(ofKnown, beforeOthers);
    sendForDataCollection(ofUnknown, behindOthers);
    return rc::Ok;
}

} // namespace pw
