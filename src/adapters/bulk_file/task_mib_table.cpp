#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_file/mib_tables.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "loggers/device_info_logger.h"
#include "pm_common/capabilities.h"
#include "pm_common/failure.h"
#include "pm_common/snmp_requests.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <variant>

namespace bulk_file {

namespace {

constexpr int kRunning = 2, kStopped = 7, kNoSuchName = 2, kLastSearchedRow = 20, kLargestCapItem = 4095;

std::vector<MibObject> usualColumns() {
    return {zxBulkFileTaskMode,  zxBulkFileTaskName,    zxBulkFileTaskType,   zxBulkFilePeriodType, zxBulkFileRowStatus,
            zxBulkFileStartTime, zxBulkFileResMainType, zxBulkFileResSubType, zxBulkFileCapItems};
}

bool isAbsent(int result) { return result == kNoSuchName || result == static_cast<int>(rc::NoValue); }

std::string devIdOf(const DevicePtr& device) { return std::to_string(device ? device->ulDevId : 0); }

u32 codeOf(int result, const DevicePtr& device, std::string& text) {
    u32 code = static_cast<u32>(result);
    if (CPMSCommonFunctions::isSNMPErrorCode(code)) return code;
    code = CPMSCommonFunctions::getNmsErrorMsgForSnmpResult(result, device ? device->usOrigDevTypeID : u16{0}, text);
    return code == kOnlyWarns ? u32{rc::DeviceRefused} : code; // "no such name" is an error here
}
u32 codeOf(int result, const DevicePtr& device) {
    std::string text;
    return codeOf(result, device, text);
}

} // namespace

OctetStr getCapItemBitArray(const std::set<int>& items) {
    OctetStr bits;
    for (const int item : items) {
        if (item < 0 || item > kLargestCapItem) continue;
        const auto octet = static_cast<std::size_t>(item / 8);
        if (bits.size() <= octet) bits.resize(octet + 1);
        bits[octet] = static_cast<char>(bits[octet] | 0x80 >> item % 8);
    }
    return bits;
}

TaskMibTable::TaskMibTable(const Family& family, PPSnmp& session, DevicePtr device, CollectTaskPtr task)
    : CDevTable(session, std::move(device), std::move(task)),
      m_family(family) {}

// ---- writing a row

u32 TaskMibTable::init(const std::set<int>& capItems) {
    if (!m_pStSnmpDeviceInfo) return failure(rc::NoSnmpTarget, "No device for a task");
    if (!m_pstColTask || m_pstColTask->lstCollection.empty())
        return failure(rc::UnknownCollection, "lstPMCollection is empty or null.");
    const StDeviceInfo& device = *m_pStSnmpDeviceInfo;
    const stCollectionTask& task = *m_pstColTask;
    const structBulkDevTypeAttr* attributes = CBulkDevAttributeMap::getInstance()->getBulkDevTypeAttribute(
        {device.usDevTypeID, device.usDevVersionID, task.ulIndiGroupID, task.ulGranularity},
        device.strDevDetailVersion);
    if (!attributes)
        return failure(rc::NoBulkAttributes, "BulkDevTypeAttribute for deviceID:" + devIdOf(m_pStSnmpDeviceInfo));

    const _stPMCollectionResource& resource = task.lstCollection.front()->oPMRes;
    m_row = {.type = attributes->taskType, .mainType = resource.nMainType, .subType = resource.nSubType};
    m_row.capItems = capItems;
    m_family.fillRow(m_row, task, device, *attributes);
    return getNextIndex();
}

u32 TaskMibTable::getNextIndex() {
    const int fixed = m_family.fixedRow ? m_family.fixedRow(m_pstColTask->ulIndiGroupID) : 0;
    if (fixed > 0) {
        CPMSLogger::writeLog({EnLogLevel::Info}, "SNMP_AGENT_FLAG is configured, BulkFileIndex = %d, Indi Grp ID:%d",
                             fixed, m_pstColTask->ulIndiGroupID);
        m_row.iDevTaskIndex = fixed;
        return rc::Ok;
    }
    int index = 0;
    if (const int result = read(zxBulkFileTableNextIndex, index))
        return failure(codeOf(result, m_pStSnmpDeviceInfo),
                       "Failed to get zxBulkFileTableNextIndex,device id :" + devIdOf(m_pStSnmpDeviceInfo));
    if (index == -1)
        return failure(rc::DeviceTableFull, "Bulk File Next index is reached to maximum value, for DeviceId : " +
                                                devIdOf(m_pStSnmpDeviceInfo));
    if (index < 1) return failure(rc::SnmpFailed, "The device returned an invalid next row: " + std::to_string(index));
    m_row.iDevTaskIndex = index;
    return rc::Ok;
}

void TaskMibTable::FillVBList(const StDeviceTask& task) {
    const std::map<std::string_view, std::variant<std::int32_t, OctetStr>> values{
        {zxBulkFileTaskName, task.strTaskName},
        {zxBulkFileTaskType, m_row.type},
        {zxBulkFileTaskMode, m_row.mode},
        {zxBulkFilePeriodType, m_row.period},
        {zxBulkFileTaskSix, 1},
        {zxBulkFileResMainType, m_row.mainType},
        {zxBulkFileResSubType, m_row.subType},
        {zxBulkFileRowStatus, kCreateAndGo},
        {zxBulkFileStartTime, m_row.strStartTime},
        {zxBulkFileCapItems, getCapItemBitArray(m_row.capItems)},
    };
    const std::string row = std::to_string(m_row.iDevTaskIndex);
    for (const MibObject& column : m_family.rowColumns ? m_family.rowColumns(*m_pStSnmpDeviceInfo) : usualColumns())
        std::visit([&](const auto& value) { addToVBList(column, row, value); }, values.at(column));
}

u32 TaskMibTable::writeBulkTaskInfo() {
    Pdu sent;
    const int result = send(sent);
    if (result == 0) {
        LogProcess::Info("SNMP set command on the device is successful from CDLMTaskMibTable::writeBulkTaskInfo()");
        return rc::Ok;
    }
    std::string text = "Set operation failed";
    const u32 code = codeOf(result, m_pStSnmpDeviceInfo, text);
    CDeviceInfoLogger::logDeviceOperInfo(m_pStSnmpDeviceInfo.get(), {sent}, code, EnLogLevel::Warn);
    return failure(code, "DEV_COMMUN_ERROR:" + text);
}

u32 TaskMibTable::AddTaskInfoOnDevice(StDeviceTask& task) {
    const int next = m_row.iDevTaskIndex;
    // The next free row may be one that another task has lost too.
    if (const int lost = std::exchange(task.iLostRow, 0)) m_row.iDevTaskIndex = lost;
    u32 code = createRow(task);
    if (code != rc::Ok && code != rc::DeviceTimeout && m_row.iDevTaskIndex != next) { // another task has the row now
        m_row.iDevTaskIndex = next;
        code = createRow(task);
    }
    if (code != rc::Ok) return failure(code, "CDLMTaskMibTable::AddTaskInfoOnDevice, Failed to write Task Info");
    task.iDevTaskIndex = m_row.iDevTaskIndex;
    return rc::Ok;
}

u32 TaskMibTable::createRow(StDeviceTask task) {
    FillVBList(task);
    const u32 code = writeBulkTaskInfo();
    if (code == rc::Ok || code == rc::DeviceTimeout) return code;
    // If only the device's answer was lost, it refuses the repeated request, because the row exists.
    const int row = task.iDevTaskIndex = m_row.iDevTaskIndex;
    const bool exists = findRow(task) == rc::Ok && isCurrentTaskMatching(row) != Row::Other &&
                        (!m_family.capItems || hasCapItems(row, m_row.capItems));
    return exists ? u32{rc::Ok} : code;
}

// ---- existing rows

TaskMibTable::Row TaskMibTable::isCurrentTaskMatching(int index) {
    Pdu pdu;
    for (const std::string_view column : {zxBulkFileResMainType.oid, zxBulkFileResSubType.oid})
        pdu += Vb(Oid(std::string(column) + '.' + std::to_string(index)));
    const int result = exchange(pdu, Pdu::Get);
    if (result == kNoSuchName) return Row::Absent;
    if (result != 0 || pdu.get_vb_count() != 2) return Row::Unreadable;
    int mainType = 0, subType = 0;
    if (!pdu.get_vb(0).has_value() || pdu.get_vb(0).get_value(mainType) != 0 || pdu.get_vb(1).get_value(subType) != 0)
        return Row::Absent;
    if (mainType == m_row.mainType && subType == m_row.subType) return Row::Ours;
    return mainType == 0 && subType == 0 ? Row::Absent : Row::Other;
}

u32 TaskMibTable::getTaskIndexOnDevice(const std::map<int, taskInfo>& known, int& index) {
    int count = 0;
    if (const int result = read(zxBulkFileTableTaskCount, count)) return codeOf(result, m_pStSnmpDeviceInfo);
    for (int row = 1; count > 0 && row <= kLastSearchedRow; ++row) {
        switch (isCurrentTaskMatching(row)) {
        case Row::Absent: continue;
        case Row::Unreadable: return failure(rc::SnmpFailed, "Failed to get task info from device");
        case Row::Ours:
            if (known.contains(row)) break;
            index = row;
            return rc::Ok;
        case Row::Other: break;
        }
        --count;
    }
    return failure(rc::Failed, "SNMP get, no such task on device");
}

u32 TaskMibTable::reCreateTaskOnDevice(StDeviceTask& task, const std::map<int, taskInfo>& known) {
    const auto own = std::ranges::find(
        known, task.strTaskName, [](const auto& row) -> auto& { return row.second.strTaskName; });
    int index = own != known.end() ? own->first : 0;
    if (index == 0)
        if (const u32 code = getTaskIndexOnDevice(known, index))
            return failure(code, "Call CDLMTaskMibTable::getTaskIndexOnDevice. Failed to get TaskIndex on device");
    if (const u32 code = deleteTaskInfoOnDevice(index))
        return failure(code, "Call CDLMTaskMibTable::deleteTaskInfoOnDevice. Failed to delete task from NE");
    task.iDevTaskIndex = 0;
    if (const u32 code = getNextIndex()) return code;
    return AddTaskInfoOnDevice(task);
}

u32 TaskMibTable::findRow(const StDeviceTask& task) {
    const std::string row = '.' + std::to_string(task.iDevTaskIndex);
    int status = 0;
    const int result = read(std::string(zxBulkFileRowStatus) + row, status);
    if (isAbsent(result)) return rc::NoRows;
    if (result != 0) return CPMSCommonFunctions::getSNMPErrorCode(result);
    Pdu pdu;
    pdu += Vb(Oid(std::string(zxBulkFileTaskName) + row));
    OctetStr name;
    const bool hasName = exchange(pdu, Pdu::Get) == 0 && pdu.get_vb(0).get_value(name) == 0;
    name.resize(name.find_last_not_of(std::string_view("\0 ", 2)) + 1); // devices may pad or truncate it
    return hasName && !task.strTaskName.starts_with(name) ? rc::NoRows : rc::Ok;
}

bool TaskMibTable::hasCapItems(int devTaskIndex, const std::set<int>& capItems) {
    Pdu pdu;
    pdu += Vb(Oid(std::string(zxBulkFileCapItems) + '.' + std::to_string(devTaskIndex)));
    OctetStr bits;
    if (exchange(pdu, Pdu::Get) != 0 || pdu.get_vb(0).get_value(bits) != 0) return false;
    bits.resize(bits.find_last_not_of('\0') + 1); // devices may pad it
    return bits == getCapItemBitArray(capItems);
}

u32 TaskMibTable::deleteTaskInfoOnDevice(int devTaskIndex) {
    if (m_family.stopsTask) { // even if this is refused, the row is deleted
        addToVBList(zxBulkFileTaskStatus, std::to_string(devTaskIndex), std::int32_t(kStopped));
        writeBulkTaskInfo();
    }
    const std::string row = std::to_string(devTaskIndex);
    addToVBList(zxBulkFileRowStatus, row, std::int32_t(kDestroy));
    const u32 code = writeBulkTaskInfo();
    if (code == rc::Ok) return code;
    // If only the device's answer was lost, it refuses the repeated request, because the row is gone.
    int status = 0;
    if (code != rc::DeviceTimeout && isAbsent(read(std::string(zxBulkFileRowStatus) + '.' + row, status)))
        return rc::Ok;
    return failure(code, "CDLMTaskMibTable::deleteTaskInfoOnDeviceFailed to write task Info");
}

u32 TaskMibTable::setTaskOnDeviceToRunning(int devTaskIndex) {
    addToVBList(zxBulkFileTaskStatus, std::to_string(devTaskIndex), std::int32_t(kRunning));
    const u32 code = writeBulkTaskInfo();
    return code == rc::Ok ? code : failure(code, "Fail to set task to running ");
}

u32 TaskMibTable::getCurDirPath(int devTaskIndex, std::int64_t& directory) {
    Pdu pdu;
    pdu += Vb(Oid(std::string(zxBulkFileCurrentDir) + '.' + std::to_string(devTaskIndex)));
    const int result = exchange(pdu, Pdu::Get);
    const Vb& value = pdu.get_vb(0);
    OctetStr text;
    if (value.get_value(text) != 0) text = value.get_printable_value(); // some devices answer with an INTEGER
    if (result != 0 || !value.has_value()) {
        const u32 code = result != 0 ? codeOf(result, m_pStSnmpDeviceInfo) : u32{rc::NoValue};
        CDeviceInfoLogger::logDeviceOperInfo(m_pStSnmpDeviceInfo.get(), {pdu}, code, EnLogLevel::Error);
        return failure(code, "DEV_COMMUN_ERROR: get operation failed in CDLMTaskMibTable::getCurDirPath");
    }
    directory = std::strtoll(text.c_str(), nullptr, 10);
    if (directory == 0) LogProcess::Warn("ZERO Curr Dir Index received, CurrDir:" + text);
    return rc::Ok;
}

} // namespace bulk_file
