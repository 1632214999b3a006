/*
 * Sets up measurement tasks and file uploads on a device through its SNMP tables. The add
 * functions prepare the values of a row and writeBulkTaskInfo sends them, so each change is an add
 * followed by a write. CPWDevTaskMgmt finds, creates and deletes the statistics task, and
 * CPWFtpMibTable manages the servers, the upload rows that refer to them and the list of files.
 * Rows that depend on others are created after them and deleted before them.
 */
#include "adapters/pw/mib_tables.h"

#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "adapters/pw/common_functions.h"
#include "adapters/pw/settings.h"
#include "pm_common/capabilities.h"
#include "pm_common/failure.h"
#include "pm_common/snmp_requests.h"
#include "pm_common/texts.h"
#include "zarvo_taskmgr/process.h"

#include <algorithm>
#include <cstring>

namespace pw {

using namespace bulk_statistics;
using CPMSCommonFunctions::EncodeAscii;

namespace {

constexpr const char* kAll = "*"; // the only row of resources in a task
// Part of the index of a task's resource row, so writing, deleting and checkIfY1731Task must use
// the same number.
u32 resourceType(bool isEVPN) { return isEVPN ? 29 : 22; }

u32 codeOf(int result, const DevicePtr& device) {
    std::string text;
    return CPMSCommonFunctions::getNmsErrorMsgForSnmpResult(result, device ? device->usDevTypeID : u16{0}, text);
}

std::string idOf(const DevicePtr& device) { return std::to_string(device ? device->ulDevId : 0); }

// Matches names such as "n5_t12" and "rtp_3". getY1731TaskNameFrmDev passes over them, so
// addTaskInfoOnDevice neither takes nor deletes such a task.
bool isOfK8(const std::string& task) { // that adapter may serve the same device, and measure the same resources
    return CPMSCommonFunctions::isRegexMatch(task, "n.*_t[0-9]+|rtp_[0-9]+");
}

// Derived from the server's address alone, so later calls reach the same row without having stored
// its name.
std::string serverRow(std::string serverIP) {
    removeDots(serverIP);
    return "PMS_Y1731_" + serverIP;
}

} // namespace

// ---- tasks

int CPWDevTaskMgmt::writeBulkTaskInfo() {
    Pdu sent;
    return sendLogged("DEV_COMMUN_ERROR:Set operation failed", sent);
}

u32 CPWDevTaskMgmt::checkIfY1731Task(const std::string& name, bool isEVPN, bool& answer) {
    constexpr u32 noSuchObject = 2;
    const int wanted = static_cast<int>(resourceType(isEVPN));
    std::int32_t type = 0;
    const u32 code = readValue(zxPMStatisticsTaskInstanceType,
                               EncodeAscii(name) + '.' + std::to_string(wanted) + '.' + EncodeAscii(kAll), type);
    // A missing row is an answer, not an error: the result is rc::Ok and `answer` is false. With
    // other errors `answer` is false too, so the code must be checked.
    answer = code == rc::Ok && type == wanted;
    if (code == rc::Ok || code == noSuchObject) return rc::Ok;
    return failure(code, "Failed to get zxPMStatisticsTaskInstanceType for Devid:" + idOf(m_pStSnmpDeviceInfo));
}

std::string CPWDevTaskMgmt::getY1731TaskNameFrmDev(bool isEVPN) {
    const DevicePtr& device = m_pStSnmpDeviceInfo;
    if (CPMSCommonFunctions::isBehindNeChannel(*device)) return {}; // the NE channel has no GETNEXT
    const std::string column = std::string(kTaskName) + '.';
    constexpr int mostRows = 1000; // much more than devices have; a faulty device may return rows without end
    // Starting from the column itself, the first GETNEXT returns its first row, and each later one
    // the row after `last`. An error also gives an empty name, so callers can't tell it from a
    // device without a task.
    Oid last(kTaskName);
    for (int rows = 0; rows < mostRows && !ZarvoIsExit(); ++rows) {
        Pdu pdu;
        pdu += Vb(last);
        if (exchange(pdu, Pdu::GetNext) != 0) return {};
        const Vb& row = pdu.get_vb(0);
        std::string name;
        bool isFound = false;
        // The walk ends when the device answers from another column or with an OID that doesn't
        // increase, which would otherwise repeat rows. The dot at the end of `column` keeps a
        // column 1 from matching a column 10.
        if (!row.get_printable_oid().starts_with(column) || row.get_oid() <= last || row.get_value(name) != 0)
            return {};
        name.resize(std::strlen(name.c_str())); // devices may also send the zero byte at its end
        if (!isOfK8(name) && checkIfY1731Task(name, isEVPN, isFound) != rc::Ok) return {};
        if (isFound) return name;
        last = row.get_oid();
    }
    return {};
}

// The number of periods between two uploads: 60 / 15 gives 4, while an interval of 15 with a
// period of 30 gives 0 and is raised to 1. The period must not be 0.
int CPWDevTaskMgmt::transferPeriod(u32 period) const {
    constexpr u32 anHour = 60;
    const StDeviceInfo& device = *m_pStSnmpDeviceInfo;
    const structBulkDevTypeAttr* const attributes = CBulkDevAttributeMap::getInstance()->getBulkDevTypeAttribute(
        {device.usDevTypeID, device.usDevVersionID}, device.strDevDetailVersion);
    // With 0, there would be no files.
    return std::max(1, static_cast<int>((attributes ? attributes->transferInterval : anHour) / period));
}

u32 CPWDevTaskMgmt::addTaskInfoOnDevice(u32 period, bool isEVPN, bool takesAny, std::string& name) {
    // Empty for devices behind the NE channel and after errors as well, and then a task is simply
    // created. Otherwise the task found is kept if it has the service's own name or `takesAny` is
    // set; if not, it is deleted first and the own one takes its place.
    const std::string found = getY1731TaskNameFrmDev(isEVPN);
    name = CPWAdapterCommonFunctions::getTaskName(m_pStSnmpDeviceInfo->ulDevId, period, isEVPN);
    if (!found.empty() && (takesAny || found == name)) {
        name = found;
        return rc::Ok;
    }
    if (!found.empty()) deleteTaskInfoOnDevice(found, isEVPN); // a device only has one task of each type
    return createTask(name, period, isEVPN);
}

u32 CPWDevTaskMgmt::createTask(const std::string& name, u32 period, bool isEVPN) {
    const std::string devId = std::to_string(m_pStSnmpDeviceInfo->ulDevId);
    // The task's row is written before the resource row that carries its name.
    addTask(name, period, transferPeriod(period));
    LogProcess::Info("Creating Task:Setting on Task MIB Table on DeviceTASK_NAME = " + name);
    if (const int result = writeBulkTaskInfo(); !isAsWanted(result, kCreateAndGo))
        return failure(codeOf(result, m_pStSnmpDeviceInfo),
                       "Failed to Create Y1731 Task on Device, ulDevID " + devId + ':');
    addResource(name, resourceType(isEVPN), kAll, kCreateAndGo);
    if (const int result = writeBulkTaskInfo(); !isAsWanted(result, kCreateAndGo))
        return failure(codeOf(result, m_pStSnmpDeviceInfo),
                       "Failed to Add Resources for Y7131 Task on Device, ulDevID " + devId + ':');
    return rc::Ok;
}

u32 CPWDevTaskMgmt::deleteTaskInfoOnDevice(const std::string& name, bool isEVPN) {
    // The reverse of createTask: the resource row goes first, and the task's own row is only
    // touched if that worked. The result is that of the last write.
    addResource(name, resourceType(isEVPN), kAll, kDestroy);
    int result = writeBulkTaskInfo();
    if (isAsWanted(result, kDestroy)) {
        addTaskStatus(name, kDestroy);
        result = writeBulkTaskInfo();
    }
    return isAsWanted(result, kDestroy) ? u32{rc::Ok} : codeOf(result, m_pStSnmpDeviceInfo);
}

u32 CPWDevTaskMgmt::switchMeg(const std::string& oid, bool active) {
    m_vbList += Vb(Oid(oid), std::int32_t(active ? 1 : 2));
    return codeOf(writeBulkTaskInfo(), m_pStSnmpDeviceInfo);
}

// ---- uploads

u32 CPWFtpMibTable::writeBulkTaskInfo(const std::string& refusal) {
    Pdu sent;
    return codeOf(sendLogged("SNMP SET Operation failed !!! " + refusal, sent), m_pStSnmpDeviceInfo);
}

u32 CPWFtpMibTable::writeServer(const _StxFtpConfigInfo& server, const std::string& directory, bool isNew) {
    if (server.strServerIP.empty()) return failure(rc::MissingRecord, "No FTP parameters received(pFtpConf is NULL)");
    if (!addServer(serverRow(server.strServerIP), server, directory, isNew)) return rc::Failed;
    if (const u32 code = writeBulkTaskInfo("Failed to set FTP Params for IP Address:" + server.strServerIP))
        return code;
    // Sent in a write of its own after the server's row, and only if the setting isn't 0. A device
    // that refuses it still counts as configured, since the failure is only logged.
    if (const int type = setting("PM_SERVER_VPN_TYPE")) updatePMServerVpnType(server, type);
    return rc::Ok;
}

u32 CPWFtpMibTable::AddFtpInfoOnDevice(const _StxFtpConfigInfo& server, const std::string& directory) {
    return writeServer(server, directory, true);
}
u32 CPWFtpMibTable::updateFtpParameter(const _StxFtpConfigInfo& server, const std::string& directory) {
    return writeServer(server, directory, false);
}

void CPWFtpMibTable::updatePMServerVpnType(const _StxFtpConfigInfo& server, int type) {
    addVpnType(serverRow(server.strServerIP), type);
    writeBulkTaskInfo("Failed to set FTP Params-VpnType for IP Address:" + server.strServerIP);
}

u32 CPWFtpMibTable::AddUploadConfigOnDevice(const _StxFtpConfigInfo& server) {
    addUpload(serverRow(server.strServerIP), kCreateAndGo);
    return writeBulkTaskInfo("Failed to set zxPMFileUploadServerName FTP Params for IP Address:" + server.strServerIP);
}
u32 CPWFtpMibTable::UpdateUploadConfigOnDevice(const _StxFtpConfigInfo& server) {
    // With 0 in place of a row status, the existing row is changed and none is created.
    addUpload(serverRow(server.strServerIP), 0);
    return writeBulkTaskInfo("Failed to Update zxPMFileUploadServerName FTP Params for IP Address:" +
                             server.strServerIP);
}

u32 CPWFtpMibTable::removeServer(const std::string& serverIP) {
    // The upload row uses the server's row, so it goes first. If that fails, the server's row is
    // still tried, and only the second result is returned.
    addUpload(serverRow(serverIP), kDestroy);
    writeBulkTaskInfo("The device may still upload to " + serverIP);
    addServerStatus(serverRow(serverIP), kDestroy);
    return writeBulkTaskInfo("Failed to remove the FTP Params for IP Address:" + serverIP);
}

u32 CPWFtpMibTable::setDestinationFile(const std::vector<StFile>& files, const std::string& serverIP) {
    addFileList(serverRow(serverIP), files);
    return writeBulkTaskInfo("Get zxPMFileUploadFileList from Dev failed, IP Addr:" + serverIP);
}

} // namespace pw
