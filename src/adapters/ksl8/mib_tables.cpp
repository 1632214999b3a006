#include "adapters/ksl8/mib_tables.h"

#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "adapters/ksl8/device_access.h"
#include "loggers/pms_logger.h"
#include "pm_common/capabilities.h"
#include "pm_common/failure.h"
#include "pm_common/texts.h"
#include "snmp/session.h"

#include <algorithm>

namespace ksl8 {

using namespace bulk_statistics;

// ---- tasks

int CKSL8TaskMibTable::writeBulkTaskInfo() {
    Pdu sent;
    return sendLogged("DEV_COMMUN_ERROR:Set operation failed in CKSL8TaskMibTable::writeBulkTaskInfo", sent);
}

int CKSL8TaskMibTable::transferPeriod(const stK8DevInfoKey& key) const {
    constexpr int usual = 4;
    const structBulkDevTypeAttr* const attributes =
        CKSL8RouterAdapterCommonFunctions::bulkAttributes(*m_pStSnmpDeviceInfo, key.ulIndiGrpID, key.ulGranularity);
    if (!attributes) return usual;
    if (key.ulGranularity == 0) return 0;
    // With 0, there would be no files.
    return std::max(1, static_cast<int>(attributes->transferInterval / key.ulGranularity));
}

u32 CKSL8TaskMibTable::FillVBList(const stK8DevInfoKey& key, const std::string& name, u32, u32) {
    const int period = transferPeriod(key);
    addTask(name, key.ulGranularity, period);
    CPMSLogger::writeLog({EnLogLevel::Info},
                         "Creating Task:Set on Task Mib Table on Device,TASK_NAME  = %s TRANSFER_PERIOD = "
                         "%d,GRANULARITY = %u",
                         name.c_str(), period, key.ulGranularity);
    return rc::Ok;
}

int CKSL8TaskMibTable::AddTaskInfoOnDevice(const stK8DevInfoKey& key, const std::string& name, u32 templateId,
                                           u32 realTimeId) {
    if (FillVBList(key, name, templateId, realTimeId) != rc::Ok) {
        LogProcess::Info("CKSL8TaskMibTable::AddTaskInfoOnDevice,Failed to fill VB List");
        return kRefused;
    }
    const int result = writeBulkTaskInfo();
    if (result == kDone) LogProcess::Info("Add task on device successfully.");
    return result == kDone || result == kStandsAlready || result == snmp::Timeout ? result : kRefused;
}

int CKSL8TaskMibTable::deleteTaskInfoOnDevice(const std::string& name) {
    addTaskStatus(name, kDestroy);
    return writeBulkTaskInfo();
}

int CKSL8TaskMibTable::doesTaskExist(const std::string& name, bool& exists) {
    constexpr int noSuchName = 2; // the code of SNMPv1
    Pdu pdu;
    pdu += Vb(Oid(std::string(kTaskRowStatus) + '.' + CPMSCommonFunctions::EncodeAscii(name)));
    const int result = exchange(pdu, Pdu::Get);
    exists = result == 0 && pdu.get_vb(0).has_value();
    return result == noSuchName ? 0 : result;
}

Result CKSL8TaskMibTable::getFile(const std::vector<StFile>& files, const std::string& serverAddress) {
    std::string server = "PMS_" + serverAddress;
    removeDots(server);
    addFileList(server, files);
    return static_cast<u32>(writeBulkTaskInfo());
}

// ---- resources

int CKSL8ResourceMibTable::writeKsl8ResInfo(const std::string& task, u32 objectType, std::span<const std::string> names,
                                            int rowStatus, int& refused) {
    for (const std::string& name : names) addResource(task, objectType, name, rowStatus);
    Pdu sent;
    const int result =
        sendLogged("DEV_COMMUN_ERROR:Set operation failed in CKSL8ResourceMibTable::writeKsl8ResInfo", sent);
    refused = result == kDone
                  ? -1
                  : CKSL8RouterAdapterCommonFunctions::GetErrInfoOfBulkTaskFailed(*m_pStSnmpDeviceInfo, sent) - 1;
    return result;
}

int CKSL8ResourceMibTable::configAllResources(const std::string& task, u32 objectType, int rowStatus) {
    const std::string all = "*";
    int refused = -1;
    return writeKsl8ResInfo(task, objectType, {&all, 1}, rowStatus, refused);
}

} // namespace ksl8
