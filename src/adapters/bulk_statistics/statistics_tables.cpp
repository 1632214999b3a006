#include "adapters/bulk_statistics/statistics_tables.h"

#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "loggers/device_info_logger.h"
#include "pm_common/confidential.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"
#include "pm_common/snmp_requests.h"
#include "pm_common/texts.h"
#include "snmp_qx_transport/snmp_over_qx.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <cstring>
#include <filesystem>
#include <set>

namespace bulk_statistics {

using CPMSCommonFunctions::EncodeAscii;

template <class Value> u32 StatisticsTable::readValue(const MibObject& column, const std::string& row, Value& value) {
    constexpr u32 noSuchName = 2;
    Pdu pdu;
    pdu += Vb(Oid(std::string(column) + '.' + row));
    std::string reason;
    if (const int result = exchange(pdu, Pdu::Get)) // an SNMPv3 device may have a different engine
        return CPMSCommonFunctions::getNmsErrorMsgForSnmpResult(result, m_pStSnmpDeviceInfo->usDevTypeID, reason);
    const Vb& answer = pdu.get_vb(0);
    if (!answer.has_value()) return noSuchName;
    return answer.get_value(value) == 0 ? rc::Ok : rc::NoValue;
}
template ZARVO_API u32 StatisticsTable::readValue(const MibObject&, const std::string&, std::int32_t&);

int StatisticsTable::exchange(Pdu& pdu, int type) {
    const StDeviceInfo* const device = m_pStSnmpDeviceInfo.get();
    if (!device || !CPMSCommonFunctions::isBehindNeChannel(*device)) return CDevTable::exchange(pdu, type);
    SnmpOverQx channel(device->ulDevId);
    const SnmpTarget target = CPMSCommonFunctions::getSnmpOverQxTarget();
    return type == Pdu::Set ? channel.set(pdu, target) : channel.get(pdu, target);
}

int StatisticsTable::sendLogged(const std::string& refusal, Pdu& sent, const LocationInfo& place) {
    const int result = send(sent);
    if (result == 0) return result;
    LogProcess::Error(static_cast<u32>(result), refusal, place);
    CDeviceInfoLogger::logDeviceOperInfo(m_pStSnmpDeviceInfo.get(), {sent}, static_cast<u32>(result), EnLogLevel::Error,
                                         place);
    return result;
}

// ---- tasks

u32 StatisticsTable::getCurFileIndex(StFile& file) {
    constexpr u32 none = 2;
    std::uint64_t number = 0;
    if (const u32 code = readValue(zxPMCurrentFileIndex, EncodeAscii(file.task), number)) return code;
    if (number == 0) return none;
    file.number = static_cast<u32>(number);
    return rc::Ok;
}

u32 StatisticsTable::getFileName(StFile& file) {
    const std::string row = EncodeAscii(file.task) + '.' + std::to_string(file.number);
    const u32 code = readValue(kFileName, row, file.name);
    file.name.resize(std::strlen(file.name.c_str())); // devices may also send the zero byte at its end
    return code;
}

void StatisticsTable::addTask(const std::string& task, u32 granularity, int transferPeriod) {
    const std::string row = EncodeAscii(task);
    addToVBList(kTaskState, row, std::int32_t(1));
    addToVBList(kTaskTransfer, row, std::int32_t(transferPeriod));
    addToVBList(kTaskGranularity, row, static_cast<std::int32_t>(granularity));
    addTaskStatus(task, kCreateAndGo);
}

void StatisticsTable::addTaskStatus(const std::string& task, int rowStatus) {
    addToVBList(kTaskRowStatus, EncodeAscii(task), std::int32_t(rowStatus));
}

void StatisticsTable::addResource(const std::string& task, u32 objectType, const std::string& object, int rowStatus) {
    const std::string row = EncodeAscii(task) + '.' + std::to_string(objectType) + '.' + EncodeAscii(object);
    addToVBList(kResourceRowStatus, row, std::int32_t(rowStatus));
}

// ---- uploads

bool UploadTable::addServer(const std::string& name, const _StxFtpConfigInfo& server, const std::string& directory,
                            bool isNew) {
    std::string password;
    if (ZARVOAESCipher::decryptEx(server.strPassword, password) != 0) {
        failure(rc::Failed, "The password of the file server can't be decrypted");
        return false;
    }
    const std::string row = EncodeAscii(name);
    if (isNew) addToVBList(kServerState, row, std::int32_t(1));
    addToVBList(kServerAddress, row, server.strServerIP);
    addToVBList(kServerPort, row, static_cast<std::int32_t>(server.nPort));
    addToVBList(kServerUser, row, server.strUserName);
    addToVBList(kServerPassword, row, password);
    CPMSCommonFunctions::hideCharacters(password);
    addToVBList(kServerDirectory, row, directory);
    addToVBList(kServerProtocol, row, static_cast<std::int32_t>(server.nProtocolType));
    if (isNew) addServerStatus(name, kCreateAndGo);
    return true;
}

void UploadTable::addServerStatus(const std::string& name, int rowStatus) {
    addToVBList(kServerRowStatus, EncodeAscii(name), std::int32_t(rowStatus));
}

void UploadTable::addVpnType(const std::string& name, int type) {
    addToVBList(kServerVpnType, EncodeAscii(name), std::int32_t(type));
}

void UploadTable::addUpload(const std::string& name, int rowStatus) {
    const std::string row = EncodeAscii(name);
    if (rowStatus != kDestroy) addToVBList(kUploadServer, row, name);
    if (rowStatus != 0) addToVBList(kUploadRowStatus, row, std::int32_t(rowStatus));
}

void UploadTable::addFileList(const std::string& name, const std::vector<StFile>& files) {
    std::set<std::string> items;
    std::string list;
    for (const StFile& file : files) {
        const auto [item, isNew] = items.insert(file.task + ':' + std::to_string(file.number));
        if (isNew) list += (list.empty() ? "" : ",") + *item;
    }
    addToVBList(kFileList, EncodeAscii(name), list);
}

// ---- shared by both device families

bool isAsWanted(int result, int rowStatus) {
    constexpr int noSuchName = 2, noCreation = 11, inconsistentValue = 12, inconsistentName = 18, noSuchRow = 6678;
    switch (result) {
    case snmp::Ok: return true;
    case inconsistentValue: return rowStatus != kDestroy; // the device has kept the row
    case noSuchName:
    case noCreation:
    case inconsistentName:
    case noSuchRow: return rowStatus == kDestroy;
    default: return false;
    }
}

bool isFileName(const std::string& name) {
    return !name.empty() && name != "." && name != ".." && name.find_first_of(std::string_view("/\0", 2)) == name.npos;
}

void removeDots(std::string& text) { std::erase(text, '.'); }

std::string uploadFolder(const std::string& family, u32 devId) {
    return "Bulk_Stat/" + family + '/' + std::to_string(devId);
}

u32 makeUploadFolder(const _StxFtpConfigInfo& account, const std::string& folder) {
    const std::string path = account.strBaseDir + '/' + folder;
    const bool isNew = !CPMSCommonFunctions::isDirectoryExists(path);
    std::filesystem::path part;
    for (const std::filesystem::path& name : std::filesystem::path(folder)) {
        part /= name;
        if (const int code = CPMSCommonFunctions::createDir(account.strBaseDir + '/' + part.string()))
            return failure(static_cast<u32>(code), "Directory Creation Failed, PATH:" + path);
        // Otherwise the target of a link would be handed to the account.
        if (CPMSCommonFunctions::folderBelow(account.strBaseDir, part).empty())
            return failure(rc::Failed, "A symbolic link prevents the creation of " + path);
    }
    const OpenFolder parent(account.strBaseDir, part.parent_path());
    // An existing folder may belong to the account's previous user.
    if (CPMSCommonFunctions::changeFTPDirOwnerAndGroup(parent.path() + '/' + part.filename().string(),
                                                       account.strUserName) != 0 &&
        isNew)
        LogProcess::Warn("Devices may not be able to upload: " + path + " does not belong to " + account.strUserName);
    return rc::Ok;
}

} // namespace bulk_statistics
