// The devices upload their files to this system. Their tasks contain its address, the account and the directory.
#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"
#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"
#include "bulk_engine/uploads/CxFTPConfigInfo.h"
#include "loggers/pms_logger.h"
#include "pm_common/confidential.h"
#include "zarvo_cipher/zarvo_cipher.h"

namespace {

// Compares the decrypted texts. If either one cannot be decrypted, the answer is false, even when
// both stored values are equal, so the caller treats the settings as changed.
bool haveSamePassword(const _StxFtpConfigInfo& a, const _StxFtpConfigInfo& b) {
    std::string first, second;
    const bool isReadable = CPMSCommonFunctions::decryptPassword(a.strPassword, first) == 0 &&
                            CPMSCommonFunctions::decryptPassword(b.strPassword, second) == 0;
    const bool isSame = isReadable && first == second;
    // Both clear texts pass through here on the failure path too, and only after the comparison,
    // which needs them intact.
    CPMSCommonFunctions::hideCharacters(first);
    CPMSCommonFunctions::hideCharacters(second);
    return isSame;
}

// The password comes last, so nothing is decrypted once a cheaper field differs. The protocol type
// isn't compared here; updateXFtpParam checks it first.
bool areSame(const _StxFtpConfigInfo& a, const _StxFtpConfigInfo& b) {
    return a.strUserName == b.strUserName && a.strServerIP == b.strServerIP && a.strBaseDir == b.strBaseDir &&
           a.nPort == b.nPort && haveSamePassword(a, b);
}

} // namespace

// One device's failure doesn't stop the others. The result is the code of the last failed lookup;
// a task that could not be updated shows up only in the log.
u32 CCreateBulkTaskStrategy::handleUpdateXFtpParam(const std::list<u32>& devIds) {
    u32 result = rc::Ok;
    for (const u32 devId : devIds) {
        _StxFtpConfigInfo settings;
        if (const u32 code = CxFTPConfigInfo::getXFTPConfg(settings, devId)) {
            LogProcess::Warn("Failed to get the FTP Param");
            result = code;
        } else
            updateXFtpParam(devId, settings);
    }
    return result;
}

void CCreateBulkTaskStrategy::updateXFtpParam(u32 devId, const _StxFtpConfigInfo& settings) {
    CxFTPConfigInfo::createFTPBaseDirectory(settings);
    CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
    CollectTaskSet tasks;
    store.getCollectTasksByDevId(devId, tasks);
    for (const CollectTaskPtr& task : tasks) {
        if (task->oXFtpConfig.nProtocolType != settings.nProtocolType || areSame(task->oXFtpConfig, settings)) continue;
        // The device comes first and the store follows only on success. After a failure the stored
        // settings still differ from the new ones, so areSame doesn't skip the task next time.
        if (CModifyBulkTaskStrategy().modifyFTPParam(task, settings) == rc::Ok)
            store.changeTask(taskKeyOf(*task->lstCollection.front()),
                             [&](stCollectionTask& stored) { stored.oXFtpConfig = settings; });
        else // this is repeated with the next change of the settings
            CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to update the FTP Info for dev id %u", devId);
    }
}
