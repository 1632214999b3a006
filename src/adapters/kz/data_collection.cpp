/*
 * Turns collection tasks into one queued request per device, then asks devices for files that are
 * still missing. The missing files come from the database and are reduced to one entry per device
 * task before the mending request is sent.
 */
#include "adapters/kz/data_collection.h"

#include "adapter_registry/adapter_services.h"
#include "adapters/bulk_file/settings.h"
#include "adapters/bulk_file/upload_request.h"
#include "pm_common/clock.h"
#include "pm_common/nbi_files.h"

#include <ranges>

namespace kz::CKZDataCollection {

void processReqToDiffQueue(const CollectTaskSet& tasks, CKZAsyncRequestProcessor& processor,
                           CKZDevInfoMgmt& deviceTasks) {
    if (tasks.empty()) return;
    std::map<u32, std::vector<CollectTaskPtr>> devices;
    for (const CollectTaskPtr& task : tasks) devices[task->ulDevID].push_back(task);
    const refl::CDateTime hour = CColFrameProvidedUtil::getCollectPeriodStdTime(CollectClock::instance().now(), 60);
    // The deadline is five minutes shorter than the configured delay: a setting of 20 gives 15
    // minutes after the hour.
    const std::chrono::minutes wait(nbi::setting("PMS_NB_DLM_GENERATE_DELAY_TIME_MINS") - 5);
    for (auto& [devId, ofDevice] : devices)
        processor.addMsgToQueue({.lstCollectTask = std::move(ofDevice), .deadline = hour + wait});
    // The server of the first task is used for the files of all devices.
    appendToColReqLst((*tasks.begin())->oXFtpConfig, deviceTasks);
}

void appendToColReqLst(const _StxFtpConfigInfo& server, CKZDevInfoMgmt& deviceTasks) {
    // With the time of their oldest missing file.
    std::map<bulk_file::stDevInfoKey, std::shared_ptr<bulk_file::StDeviceTask>> late;
    for (const stKZColReqKey& file : CKZDBInterface::getPendingFileInfo()) {
        const stCollectionTask task{
            .ulDevID = file.ulDevID, .ulGranularity = file.ulPeriod, .ulIndiGroupID = file.ulIndiGrpID};
        const bulk_file::TaskPtr known = deviceTasks.find(CKZDeviceNormalTaskAdapter(kFamily, deviceTasks).keyOf(task));
        if (!known) continue;
        auto& since = late[known->key];
        // A copy, because the next line changes its time and the registered task must keep its
        // own.
        if (!since) since = std::make_shared<bulk_file::StDeviceTask>(*known);
        since->dtTaskTime = file.varCollectionTime; // the list begins with the latest files
    }
    const std::vector<bulk_file::TaskPtr> tasks(std::views::values(late).begin(), std::views::values(late).end());
    // Checked only now, so surplus file records are discarded by getPendingFileInfo even when
    // mending is turned off.
    if (bulkFileSetting("PMS_NB_DLM_BULK_DATA_MENDING_SUPPORTED") != 0)
        sendFileMendingReqToDev(kFamily, deviceTasks, tasks, server, CollectClock::instance().now());
}

} // namespace kz::CKZDataCollection
