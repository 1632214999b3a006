/*
 * Describes the KZ devices to the shared bulk file code and does the SNMP work for their tasks.
 * kFamily supplies the functions that fill rows, choose columns and name uploads. Creating a task
 * collects the indicators of all tasks that share its row, removes rows nobody knows, and then
 * adds the task row, its resource and its indicators. When a task joins or leaves a shared row,
 * only indicator rows change.
 */
#include "adapters/kz/family.h"

#include "adapter_registry/adapter_services.h"
#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/kz/northbound_files.h"
#include "adapters/kz/statistics_file.h"
#include "collect_core/collections/loading.h"
#include "data_store/query.h"
#include "dbgate/outage_watch.h"
#include "pm_common/capabilities.h"
#include "pm_common/failure.h"

namespace kz {

using namespace bulk_file;

namespace {

// Bounds the search in removeUnknownRows, which may need one read for each row number.
constexpr int kLastSearchedRow = 255;

bool hasRelease(const StDeviceInfo& device, std::string_view release) {
    return device.strDevDetailVersion.find(release) != std::string::npos;
}
bool hasStartTime(const StDeviceInfo& device) { return hasRelease(device, "E523") || hasRelease(device, "E524"); }

// Includes every device with a start time, so code that tells the two apart has to test
// hasStartTime first, as rowColumns does.
bool hasTypes(const StDeviceInfo& device) { return hasStartTime(device) || hasRelease(device, "E521"); }

void fillRow(StTaskRow& row, const stCollectionTask& task, const StDeviceInfo& device, const structBulkDevTypeAttr&) {
    row.mode = hasTypes(device) ? 1 : 2;
    row.period = getBulkPollingPeriod(static_cast<int>(task.ulGranularity));
}

std::vector<MibObject> rowColumns(const StDeviceInfo& device) {
    if (hasStartTime(device))
        return {zxBulkFileTaskName,    zxBulkFileTaskType,   zxBulkFilePeriodType,
                zxBulkFileRowStatus,   zxBulkFileStartTime,  zxBulkFileTaskMode,
                zxBulkFileResMainType, zxBulkFileResSubType, zxBulkFileTaskSix};
    if (hasTypes(device))
        return {zxBulkFileTaskName, zxBulkFileTaskType,    zxBulkFilePeriodType, zxBulkFileRowStatus,
                zxBulkFileTaskMode, zxBulkFileResMainType, zxBulkFileResSubType, zxBulkFileTaskSix};
    return {zxBulkFileTaskName,  zxBulkFileTaskType, zxBulkFilePeriodType,
            zxBulkFileRowStatus, zxBulkFileTaskMode, zxBulkFileTaskSix};
}

std::string getIfIndex4IndicatorGrp(const stCollectionTask& task, u16 devTypeId) {
    std::string ifIndex;
    // The result stays empty if no row is found, and the last one counts if there are several.
    query("CKZDBInterfaceDAO::getIfIndex4IndicatorGrp__WrapSql",
          {{"type", devTypeId}, {"group", task.ulIndiGroupID}, {"period", task.ulGranularity}},
          [&](std::string found) { ifIndex = std::move(found); }, {.failed = {rc::QueryFailed}});
    return ifIndex;
}

std::set<std::string> indicatorsOf(const stCollectionTask& task) { // the devices' names of the indicators
    std::set<std::string> names;
    for (const IndicatorPtr& indicator : task.vecIndicator) {
        // An indicator without variables has no name on the device. Of several variables only the
        // first is used, and the set drops duplicates.
        if (!indicator->perfVarList || indicator->perfVarList->empty()) continue;
        const std::string& variable = indicator->perfVarList->front();
        names.insert(getOidFromString(variable));
    }
    return names;
}

// Directories are numbered consecutively, one for each hour. "6/D1001_G15_I7" is directory 6 of a task.
StFtpClientRow upload(u32, std::span<const StTaskDirectory> tasks, refl::CDateTime hour, int hoursAgo) {
    const std::string label = hour.AsString("%d%H%M");
    StFtpClientRow row{.destFile = "bulk_statistics"};
    for (const StTaskDirectory& task : tasks) {
        // With current directory 8, two hours ago is directory 6. Eight hours ago would be 0,
        // which lies before the first directory, so that task is skipped.
        const std::int64_t directory = task.current - hoursAgo;
        if (directory < 1) {
            LogProcess::Warn("Mending request ignored for TASK= " + task.strTaskName + " and time = " + label);
            continue;
        }
        // Tasks A and B in directory 6, for 13:00 on the 5th, give "6/A|6/B" here and
        // "bulk_statistics|A_051300|B_051300" as the destination. If all tasks are skipped, this
        // field stays empty while the destination keeps its prefix.
        row.clientFile += (row.clientFile.empty() ? "" : "|") + std::to_string(directory) + '/' + task.strTaskName;
        row.destFile += '|' + task.strTaskName + '_' + label;
    }
    return row;
}

bool isMended(const StDeviceTask& first) {
    const std::string resource =
        "/NE=" + std::to_string(first.key.ulDevID) + ",TYPE=" + std::to_string(first.key.nType);
    std::list<structCollectionIndex> collections;
    // An error is only logged. If the list is empty after it, the device is not mended.
    if (const u32 code = getCollectionDetailsByResID(resource, collections))
        LogProcess::Error(code, "Failed to get collection information for  strResId= " + resource);
    return !collections.empty() && collections.front().uCollStatus != static_cast<u32>(EnCollectionStatus::Suspended);
}

} // namespace

// hasTypes is also what fillRow and rowColumns go by, so the mode and the columns of a row agree
// with what the shared code is told.
const Family kFamily{.adapter = "kz",
                     .former = "dlm",
                     .name = "KZ",
                     .fillRow = fillRow,
                     .rowColumns = rowColumns,
                     .hasTypes = hasTypes,
                     .upload = upload,
                     .isMended = isMended,
                     .emptyFiles =
                         [](u32 devId, refl::CDateTime periodEnd) {
                             NorthboundFiles::getInstance().emptyFileGenForMend(devId, periodEnd);
                         },
                     .changesRows = false,
                     .clearsTable = true,
                     .stopsTask = true,
                     .tellsProtocol = false,
                     .noUploadRow = 255};

// Periods that are not listed, such as 60, give 1.
int getBulkPollingPeriod(int minutes) { return minutes == 360 ? 4 : minutes == 1440 ? 5 : minutes == 30 ? 2 : 1; }

u32 CKZIndicatorMibTable::AddIndicatorsonDevice(int devTaskIndex, const std::set<std::string>& indicators,
                                                bool isNewRow) {
    bool isComplete = true;
    for (const std::string& indicator : indicators) {
        const std::string row = std::to_string(devTaskIndex) + '.' + indicator;
        // In a row that may already have indicators, each one is read first: a readable status
        // means it exists and is skipped, while an error other than a timeout means it has to be
        // added. A new row needs no reads.
        if (int status = 0; !isNewRow) {
            const int result = read(std::string(zxBulkFileIndicatorRowStatus) + '.' + row, status);
            if (result == 0) continue;
            if (result == snmp::Timeout) return rc::DeviceTimeout;
        }
        addToVBList(zxBulkFileIndicatorRowStatus, row, std::int32_t(kCreateAndGo));
        isComplete = false;
    }
    // If everything exists already, or the set is empty, nothing is sent.
    return isComplete ? u32{rc::Ok} : write();
}

u32 CKZIndicatorMibTable::remove(int devTaskIndex, const std::set<std::string>& indicators) {
    for (const std::string& indicator : indicators)
        addToVBList(zxBulkFileIndicatorRowStatus, std::to_string(devTaskIndex) + '.' + indicator,
                    std::int32_t(kDestroy));
    return write();
}

u32 CKZResourceMibTable::AddResourcesOnDevice(int devTaskIndex, const std::string& ifIndex) {
    // The resource of task row 7 is row "7.1", so a task has a single resource row here.
    const std::string row = std::to_string(devTaskIndex) + ".1";
    addToVBList(zxBulkFileResIfIndex, row, OctetStr(ifIndex));
    addToVBList(zxBulkFileResRowStatus, row, std::int32_t(kCreateAndGo));
    return write();
}

u32 CKZDeviceNormalTaskAdapter::removeUnknownRows(TaskMibTable& table, u32 devId) const {
    std::map<int, taskInfo> known;
    m_tasks.getTsakIndexMap(devId, known);
    int count = 0;
    if (table.read(zxBulkFileTableTaskCount, count) != 0)
        return failure(rc::SnmpFailed, "Failed to get TaskIndex on device");
    // Counting is much cheaper than searching, and a device with no more rows than are known has
    // none to remove.
    if (count <= static_cast<int>(known.size())) return rc::Ok;
    if (const u32 code = findKnownRows(*table.m_pStSnmpDeviceInfo, known)) return code;
    // Each deletion lowers the count, so the search ends once only known rows are left. With 5
    // rows on the device and 3 known, it stops after the second deletion.
    for (int row = 1; count > static_cast<int>(known.size()) && row <= kLastSearchedRow; ++row) {
        int status = 0;
        if (known.contains(row)) continue;
        const int result = table.read(std::string(zxBulkFileRowStatus) + '.' + std::to_string(row), status);
        if (result == snmp::Timeout) return rc::DeviceTimeout;
        // An error other than a timeout is taken to mean that this number is unused, and the
        // search goes on.
        if (result != 0) continue;
        table.deleteTaskInfoOnDevice(row);
        --count;
    }
    return rc::Ok;
}

u32 CKZDeviceNormalTaskAdapter::CreateTaskOnDevice(TaskMibTable& table, StDeviceTask& task) {
    const DevicePtr& device = table.m_pStSnmpDeviceInfo;
    // Must exist before the queries below, because an outage during any of them could leave the
    // set of indicators incomplete.
    const dao::OutageWatch watch;
    const std::string ifIndex = getIfIndex4IndicatorGrp(*table.m_pstColTask, device->usDevTypeID);
    std::set<std::string> indicators = indicatorsOf(*table.m_pstColTask);
    // The row is shared, so it has to measure what the other tasks in it need as well.
    for (const CollectTaskPtr& other : tasksInRow(task)) indicators.merge(indicatorsOf(*other));
    if (watch.sawOutage()) return rc::NoConnection; // it would measure fewer indicators

    if (const u32 code = removeUnknownRows(table, task.key.ulDevID)) return code;
    if (const u32 code = table.init({})) return code;
    if (const u32 code = table.AddTaskInfoOnDevice(task)) return code;
    // A missing resource row is only logged and the task goes on, unlike missing indicators, which
    // undo it.
    if (CKZResourceMibTable(table.m_pSnmp, device, table.m_pstColTask)
            .AddResourcesOnDevice(task.iDevTaskIndex, ifIndex) != rc::Ok)
        LogProcess::Warn(
            "CKZDeviceNormalTaskAdapter::handleAddRessRequest,Failed to create resource info on device for "
            "list of collections");
    const u32 code = addIndicators(table, task, indicators, true);
    if (code != rc::Ok) { // without indicators it would measure nothing
        table.deleteTaskInfoOnDevice(task.iDevTaskIndex);
        // The row is gone, so the task must not keep its number.
        task.iDevTaskIndex = 0;
    }
    return code;
}

u32 CKZDeviceNormalTaskAdapter::joined(TaskMibTable& table, StDeviceTask& task) {
    return addIndicators(table, task, indicatorsOf(*table.m_pstColTask));
}

u32 CKZDeviceNormalTaskAdapter::addIndicators(const TaskMibTable& table, const StDeviceTask& task,
                                              const std::set<std::string>& indicators, bool isNewRow) {
    CKZIndicatorMibTable rows(table.m_pSnmp, table.m_pStSnmpDeviceInfo);
    u32 code = rows.AddIndicatorsonDevice(task.iDevTaskIndex, indicators, isNewRow);
    // The second attempt reads each indicator and adds only those that are missing. After a
    // timeout there is none, since each read would have to wait for a silent device.
    if (code != rc::Ok && code != rc::DeviceTimeout) // they may exist, if only the device's answer was lost
        code = rows.AddIndicatorsonDevice(task.iDevTaskIndex, indicators, false);
    return code == rc::Ok
               ? code
               : failure(code, "CKZDeviceNormalTaskAdapter::handleAddRessRequest, Failed to create indicators "
                               "on device: " +
                                   std::to_string(task.key.ulDevID));
}

void CKZDeviceNormalTaskAdapter::deleting(const StDeviceTask& task, const stCollectionTask& last) {
    const u32 devId = task.key.ulDevID;
    const dao::OutageWatch watch;
    const std::vector<CollectTaskPtr> others = tasksInRow(task);
    // What remains is needed by the leaving task alone: if it has a and b, and another task has b
    // and c, only a is removed.
    std::set<std::string> unused = indicatorsOf(last);
    for (const CollectTaskPtr& other : others)
        for (const std::string& indicator : indicatorsOf(*other)) unused.erase(indicator);
    DevicePtr device;
    int status = 0;
    PPSnmp session(status);
    if (others.empty() || unused.empty() || status != 0) return; // without others, the whole row is deleted
    // The order matters: an outage may have hidden indicators of other tasks, which would then
    // look unused, and findDevice has to fill in the device before the rows can be removed.
    if (watch.sawOutage() ||                                     // it is not known which indicators are still needed
        CDeviceAdapterProvidedUtil::findDevice(devId, device) != rc::Ok ||
        CKZIndicatorMibTable(session, device).remove(task.iDevTaskIndex, unused) != rc::Ok)
        LogProcess::Warn("Device " + std::to_string(devId) + " still measures indicators that are no longer needed");
}

} // namespace kz
