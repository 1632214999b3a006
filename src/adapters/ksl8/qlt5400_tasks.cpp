#include "adapters/ksl8/qlt5400_tasks.h"

#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "adapters/ksl8/database.h"
#include "loggers/pms_logger.h"
#include "pm_common/database.h"
#include "pm_common/failure.h"
#include "pm_common/texts.h"

namespace ksl8 {

using namespace bulk_statistics;
using CPMSCommonFunctions::EncodeAscii;

namespace {
constexpr u32 kSecondsPerMinute = 60;
}

u32 CKSL8QLT5400TaskMibTable::FillVBList(const stK8DevInfoKey& key, const std::string& name, u32 templateId,
                                         u32 realTimeId) {
    const std::string row = EncodeAscii(name);
    int taskType = QLT5400_TASK_RTP;
    if (realTimeId == 0)
        if (const u32 code = handleNonRTPTaskVBs(key, row, templateId, taskType)) return code;
    addToVBList(kTaskType, row, std::int32_t(taskType));
    addTaskStatus(name, kCreateAndGo);
    CPMSLogger::writeLog({EnLogLevel::Info},
                         "Creating Task:Set on Task Mib Table on Device\nTASK_NAME  = %s \nTASK_TYPE(    SDHTask = 6, "
                         "RMONTask= 7, RTPTask = 8)  = %d",
                         name.c_str(), taskType);
    return rc::Ok;
}

u32 CKSL8QLT5400TaskMibTable::handleNonRTPTaskVBs(const stK8DevInfoKey& key, const std::string& row, u32 templateId,
                                                  int& taskType) {
    dao::CSqlSession session;
    bool hasThresholdsAlone = false;
    if (const u32 code = CKSL8DBInterface::isTmplTypeTCA(templateId, session, hasThresholdsAlone))
        return failure(code, "Failed to get the iSTCA flag");
    if (hasThresholdsAlone) {
        constexpr std::int32_t disabled = 2, enabled = 1;
        addToVBList(kTaskRecordFile, row, disabled);
        addToVBList(kTaskThreshold, row, enabled);
    } else {
        addToVBList(kTaskTransfer, row, std::int32_t(transferPeriod(key)));
        addToVBList(kTaskGranularity, row, std::int32_t(0));
        addToVBList(kTaskPeriod, row, Gauge32{key.ulGranularity * kSecondsPerMinute});
    }
    auto type = QLT5400_TASK_SDH;
    if (const u32 code = CCommonDBInterface::getTaskType(templateId, session, type))
        return failure(code, "Failed to get the Task Type");
    taskType = type;
    return rc::Ok;
}

// ---- tasks that the device already has

Result CKSL8QLT5400TaskMibTable::checkAndModifyDefaultCustomTask(const std::string& name, u32 seconds) {
    bool exists = false;
    if (const int result = doesDefaultCustomTaskExist(name, exists))
        return failure(static_cast<u32>(result), "Failed to get default cust period task");
    if (!exists) return rc::Ok;
    addToVBList(kTaskPeriod, EncodeAscii(name), Gauge32{seconds});
    return static_cast<u32>(writeBulkTaskInfo());
}

int CKSL8QLT5400TaskMibTable::doesDefaultCustomTaskExist(const std::string& name, bool& exists) {
    const int result = doesTaskExist(name, exists);
    if (result == 0 && !exists) LogProcess::Warn("Default task not present. Task OID: " + EncodeAscii(name));
    return result;
}

} // namespace ksl8
