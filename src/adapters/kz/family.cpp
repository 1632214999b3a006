#include "adapters/kz/family.h"

#include "adapters/bulk_file/bulk_file_mib.h"
#include "data_store/query.h"
#include "pm_common/capabilities.h"
#include "pm_common/failure.h"

namespace kz {

using namespace bulk_file;

namespace {

constexpr int kLastSearchedRow = 255;

bool hasRelease(const StDeviceInfo& device, std::string_view release) {
    return device.strDevVersion.find(release) != std::string::npos;
}
bool hasStartTime(const StDeviceInfo& device) { return hasRelease(device, "E523") || hasRelease(device, "E524"); }

void fillRow(StTaskRow& row, const stCollectionTask& task, const StDeviceInfo& device, const structBulkDevTypeAttr&) {
    row.mode = hasStartTime(device) || hasRelease(device, "E521") ? 1 : 2;
    row.period = getBulkPollingPeriod(static_cast<int>(task.ulGranularity));
}

std::vector<Column> rowColumns(const StDeviceInfo& device) {
    using enum Column;
    if (hasStartTime(device)) return {Name, Type, Period, RowStatus, StartTime, Mode, MainType, SubType, Six};
    if (hasRelease(device, "E521")) return {Name, Type, Period, RowStatus, Mode, MainType, SubType, Six};
    return {Name, Type, Period, RowStatus, Mode, Six};
}

std::string getIfIndex4IndicatorGrp(const stCollectionTask& task, u16 devTypeId) {
    std::string ifIndex;
    query("CKZDBInterfaceDAO::getIfIndex4IndicatorGrp__WrapSql",
          {{"type", devTypeId}, {"group", task.ulIndiGroupID}, {"period", task.ulGranularity}},
          [&](std::string found) { ifIndex = std::move(found); }, {.failed = {rc::QueryFailed}});
    return ifIndex;
}

} // namespace

const Family kFamily{.adapter = "kz",
                     .name = "KZ",
                     .fillRow = fillRow,
                     .rowColumns = rowColumns,
                     .clearsTable = true,
                     .stopsTask = true,
                     .tellsProtocol = false};

int getBulkPollingPeriod(int minutes) { return minutes == 360 ? 4 : minutes == 1440 ? 5 : minutes == 30 ? 2 : 1; }

u32 CKZIndicatorMibTable::AddIndicatorsonDevice(int devTaskIndex) {
    std::set<std::string> rows;
    for (const auto& indicator : m_pstColTask->vecIndicator) {
        if (!indicator->perfVarList || indicator->perfVarList->empty()) continue;
        const std::string& variable = indicator->perfVarList->front();
        rows.insert(std::to_string(devTaskIndex) + '.' + variable.substr(0, variable.find('@')));
    }
    bool isComplete = true;
    for (const std::string& row : rows) {
        int status = 0;
        const int result = read(std::string(kIndicatorRowStatus) + '.' + row, status);
        if (result == 0) continue;
        if (result == snmp::Timeout) return rc::DeviceTimeout;
        addToVBList(kIndicatorRowStatus, row, std::int32_t(kCreateAndGo));
        isComplete = false;
    }
    return isComplete ? u32{rc::Ok} : write();
}

u32 CKZResourceMibTable::AddResourcesOnDevice(int devTaskIndex, const std::string& ifIndex) {
    const std::string row = std::to_string(devTaskIndex) + ".1";
    addToVBList(kResourceIfIndex, row, OctetStr(ifIndex));
    addToVBList(kResourceRowStatus, row, std::int32_t(kCreateAndGo));
    return write();
}

CKZDeviceNormalTaskAdapter::CKZDeviceNormalTaskAdapter(CKZDevInfoMgmt& tasks) : NormalTaskAdapter(kFamily, tasks) {}

u32 CKZDeviceNormalTaskAdapter::removeUnknownRows(TaskMibTable& table, u32 devId) const {
    std::map<int, taskInfo> known;
    m_tasks.getTsakIndexMap(devId, known);
    int count = 0;
    if (table.read(zxBulkFileTableTaskCount, count) != 0)
        return failure(rc::SnmpFailed, "Failed to get TaskIndex on device");
    for (int row = 1; count > static_cast<int>(known.size()) && row <= kLastSearchedRow; ++row) {
        int status = 0;
        if (known.contains(row)) continue;
        const int result = table.read(std::string(zxBulkFileRowStatus) + '.' + std::to_string(row), status);
        if (result == snmp::Timeout) return rc::DeviceTimeout;
        if (result != 0) continue;
        table.deleteTaskInfoOnDevice(row);
        --count;
    }
    return rc::Ok;
}

u32 CKZDeviceNormalTaskAdapter::CreateTaskOnDevice(TaskMibTable& table, StDeviceTask& task) {
    if (const u32 code = removeUnknownRows(table, task.key.ulDevID)) return code;
    if (const u32 code = table.init({})) return code;
    if (const u32 code = table.AddTaskInfoOnDevice(task)) return code;
    const DevicePtr& device = table.m_pStSnmpDeviceInfo;
    if (CKZResourceMibTable(table.m_pSnmp, device, table.m_pstColTask)
            .AddResourcesOnDevice(task.iDevTaskIndex,
                                  getIfIndex4IndicatorGrp(*table.m_pstColTask, device->usDevTypeID)) != rc::Ok)
        LogProcess::Warn(
            "CKZDeviceNormalTaskAdapter::handleAddRessRequest,Failed to create resource info on device for "
            "list of collections");
    const u32 code = joined(table, task);
    if (code != rc::Ok) { // it would measure nothing
        table.deleteTaskInfoOnDevice(task.iDevTaskIndex);
        task.iDevTaskIndex = 0;
    }
    return code;
}

u32 CKZDeviceNormalTaskAdapter::joined(TaskMibTable& table, StDeviceTask& task) {
    const u32 code = CKZIndicatorMibTable(table.m_pSnmp, table.m_pStSnmpDeviceInfo, table.m_pstColTask)
                         .AddIndicatorsonDevice(task.iDevTaskIndex);
    return code == rc::Ok
               ? code
               : failure(code, "CKZDeviceNormalTaskAdapter::handleAddRessRequest, Failed to create indicators "
                               "on device: " +
                                   std::to_string(task.key.ulDevID));
}

} // namespace kz
