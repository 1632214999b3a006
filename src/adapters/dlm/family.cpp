/*
 * Describes the DLM devices to the shared bulk file code. The functions in kFamily fill task rows,
 * pick fixed rows and build upload commands, and fillRow and upload rely on the same numbering of
 * periods in getPeriodType. The task adapter ties the WiFi measurement to the life of a row: it
 * tells the manager when a row is created, joined or deleted, if enabled indicator groups are
 * involved.
 */
#include "adapters/dlm/family.h"

#include "adapters/dlm/CONTWifiHandler.h"
#include "adapters/dlm/northbound_files.h"
#include "adapters/dlm/settings.h"
#include "pm_common/capabilities.h"
#include "pm_common/clock.h"

namespace dlm {

using namespace bulk_file;
using namespace CDLMAdapterCommonFunctions;

namespace {

constexpr auto kFormats = withCommonFormats({
    {EnNBFileType::Gfast, "PMS_NB_DLM_GFAST_FORMAT_FILE", "NB_DLM_GFAST_Format.xml"},
    {EnNBFileType::GfastSegment, "PMS_NB_DLM_GFAST_SEG_FORMAT_FILE", "NB_DLM_GFAST_SEGMENT_Format.xml"},
    {EnNBFileType::Xlin, "PMS_NB_XLIN_FORMAT_FILE", "NB_XLIN_Format.xml"},
    {EnNBFileType::GfastXlin, "PMS_NB_DLM_GFAST_XLIN_FORMAT_FILE", "NB_DLM_GFAST_XLIN_Format.xml"},
    {EnNBFileType::GponOntWifi, "PMS_NB_DLM_GPON_ONT_WIFI_FORMAT_FILE", "NB_DLM_GPON_ONT_WIFI_Format.xml"},
});

bool isLong(u32 minutes) { return minutes == 360 || minutes == 1440; }

void fillRow(StTaskRow& row, const stCollectionTask& task, const StDeviceInfo&,
             const structBulkDevTypeAttr& attributes) {
    const bool isSpecial = attributes.attrCode == 18 || attributes.attrCode == 22;
    row.mode = isSpecial ? 3 : 2;
    // The two kinds of devices differ only for 360 and 1440 minutes: special ones get 5 from
    // getPeriodType, the others 4. Any other length gives both the same number.
    row.period = isLong(task.ulGranularity) && !isSpecial ? 4 : getPeriodType(static_cast<int>(task.ulGranularity));
    row.strStartTime =
        getBulkFileCollectStartTime(static_cast<int>(task.ulGranularity), CollectClock::instance().now());
}

u32 capItems(const stCollectionTask& task, std::set<int>& items) { return formats().fillCapItemList(task, items); }

// Returns 0 if the group has no fixed row, and for every group unless SNMP_AGENT_FLAG is 1.
int fixedRow(u32 indicatorGrpId) {
    static const std::map<u32, int> rows{{80310, 1}, {80311, 2}, {80312, 1}, {80313, 2},
                                         {80363, 3}, {85046, 1}, {85048, 2}};
    const auto row = rows.find(indicatorGrpId);
    return row != rows.end() && setting("SNMP_AGENT_FLAG") == 1 ? row->second : 0;
}

// Directories are numbered consecutively. There is one for each period, and at most four for an hour. "533" is
// directory 53 of row 3.
StFtpClientRow upload(u32 devId, std::span<const StTaskDirectory> tasks, refl::CDateTime hour, int hoursAgo) {
    std::string files;
    for (const StTaskDirectory& task : tasks) {
        const int period = getPeriodType(static_cast<int>(task.ulGranularity));
        const int inAnHour = period == 5 ? 1 : period == 1 ? 4 : 0;
        // Going back an hour skips as many directories as an hour holds. With four per hour, a
        // current directory of 53 and hoursAgo of 1, the start is 53 - 4 = 49, and 49, 48, 47 and
        // 46 are listed. The loop stops at 0, so a task that began recently gives fewer.
        std::int64_t directory = task.current - inAnHour * hoursAgo;
        for (int i = 0; i < inAnHour && directory > 0; ++i, --directory)
            files += (files.empty() ? "" : ",") + std::to_string(directory) + std::to_string(task.iDevTaskIndex);
    }
    // Without a directory the result is a default row, not a command with an empty list.
    if (files.empty()) return {};
    return {0, "version2|" + files,
            "version2|bulk_statistics|" + std::to_string(devId) + '|' + hour.AsString("%d%H%M") + '|' + files};
}

} // namespace

const Family kFamily{.adapter = "dlm",
                     .former = "kz",
                     .name = "DLM",
                     .fillRow = fillRow,
                     .capItems = capItems,
                     .fixedRow = fixedRow,
                     .upload = upload,
                     .emptyFiles = [](u32 devId, refl::CDateTime periodEnd) {
                         // The instance is fetched only when the function is called, so building
                         // kFamily during static initialization doesn't create the writer and the
                         // compressors.
                         NorthboundFiles::getInstance().generateNBFileForMendedData(devId, periodEnd);
                     }};

CGroupBulkStaticInfo& formats() {
    static auto& one = *new CGroupBulkStaticInfo(kFormats);
    return one;
}

int CDLMAdapterCommonFunctions::getPeriodType(int minutes) {
    return minutes == 30 ? 2 : minutes == 360 || minutes == 1440 ? 5 : 1;
}

// Long periods begin at the next hour that is a multiple of 6.
std::string CDLMAdapterCommonFunctions::getBulkFileCollectStartTime(int minutes, const refl::CDateTime& now) {
    if (getPeriodType(minutes) != 5) return "00:00";
    // At 13:20 this gives (2 + 1) * 6 = 18, and from 18:00 on 24 % 24 = 0, which is midnight. The
    // result is later than the current hour even on a boundary: at 12:00 it is 18, not 12.
    const int hour = (now.As_tm().tm_hour / 6 + 1) * 6 % 24;
    return (hour < 10 ? "0" : "") + std::to_string(hour) + ":00";
}

// Checks every row of the device with the same type and granularity, not just the given one,
// because the manager can't tell such rows apart. One enabled group in any of them is enough.
bool CDLMDeviceNormalTaskAdapter::measuresWifi(const StDeviceTask& task) const {
    const u32 devId = task.key.ulDevID;
    // The manager doesn't know any other types.
    return std::ranges::any_of(m_tasks.tasksOf(devId), [&](const TaskPtr& row) {
        return row->key.nType == task.key.nType && row->key.ulGranularity == task.key.ulGranularity &&
               std::ranges::any_of(m_tasks.users().groups(devId, row->strTaskName),
                                   CONTWifiHandler::isIndicatorGrpEnabled);
    });
}

u32 CDLMDeviceNormalTaskAdapter::joined(TaskMibTable& table, StDeviceTask& task) {
    // The stop is sent before the base class works on the row. In this class only created() sends
    // a start.
    if (measuresWifi(task)) CONTWifiHandler::notifyONTWifiDelInstance(task.key);
    return NormalTaskAdapter::joined(table, task);
}

void CDLMDeviceNormalTaskAdapter::created(const StDeviceTask& task) {
    if (measuresWifi(task)) CONTWifiHandler::notifyONTWifiCreateInstance(task.key);
}

void CDLMDeviceNormalTaskAdapter::deleting(const StDeviceTask& task, const stCollectionTask& last) {
    // The stop goes out only when the last task's group is enabled and no matching row has an
    // enabled group any more. For that, m_tasks must no longer list the group of the deleted task;
    // otherwise measuresWifi still finds it and the measurement goes on.
    if (CONTWifiHandler::isIndicatorGrpEnabled(last.ulIndiGroupID) && !measuresWifi(task))
        CONTWifiHandler::notifyONTWifiDelInstance(task.key);
}

} // namespace dlm
