#include "adapters/ksl8/file_requests.h"

#include "adapters/ksl8/mib_tables.h"
#include "loggers/asn_info_logger.h"
#include "messages/commands.h"
#include "messages/pmsproxyasn.h"
#include "messages/qpmsservercollector.h"
#include "ne_gateway/ne_gateway.h"
#include "pm_common/capabilities.h"
#include "pm_common/failure.h"
#include "pm_common/messages.h"
#include "pm_common/snmp_requests.h"

#include <atomic>
#include <set>

namespace ksl8 {

using namespace bulk_statistics;
using namespace std::chrono_literals;

namespace {

constexpr CProcID kProxyCollector{3013, 0};

u32 getTransFile(u32 devId, const std::string& name, const std::string& folder) {
    qPMSServerCollector::QAsnGetBulkFileRsp response;
    const u32 code = NEP::AskNE(
        devId, cmd::GetBulkFile,
        qPMSServerCollector::QAsnGetBulkFileReq{.neID = devId, .fileName = name, .filePath = folder}, response, 60s);
    if (code != rc::Ok) return failure(code, "QAsnGetBulkFileReq Failed for NEP,NEID: " + std::to_string(devId));
    const u32 result = response.result.result.asUnsigned();
    if (result != rc::Ok) LogProcess::Warn("QAsnGetBulkFileRsp Received from NEMGR : " + std::to_string(result));
    return result;
}

u32 getFileFromProxyCollector(u32 devId, const std::string& name, const std::string& folder) {
    constexpr int statisticsFile = 3;
    static std::atomic<u32> sequence = 0;
    const PMSProxyAsn::AsnFileTransferReq request{.iSequence = ++sequence,
                                                  .iDeviceID = devId,
                                                  .iServiceType = statisticsFile,
                                                  .strSourceFile = name,
                                                  .strTargetFile = folder + '/' + name};
    PMSProxyAsn::AsnFileTransferRsp response;
    CmdMSG message(cmd::TransferFile, kProxyCollector, AsnType(request).encoded());
    message.header.dstTaskMgrId = 1;
    std::unique_ptr<CmdMSG> answer;
    u32 code = rc::Ok;
    if (!CPMSCommunicator::getInstance()->sendSyncMsg(std::move(message), answer, 10s))
        code = failure(rc::SendFailed, "Failed to send the request to proxy collector");
    else if (!answer)
        code = failure(rc::MissingRecord, "Failed to get response from proxy collector");
    else if (!AsnDecode(response, answer->body))
        code = failure(rc::DecodeFailed, "Asn decode failed");
    if (code != rc::Ok) {
        CAsnInfoLogger::logAsnOperInfo(request, response, code, EnLogLevel::Info);
        return code;
    }
    const u32 result = response.errorResponse.errorCode.asUnsigned();
    if (result != rc::Ok)
        LogProcess::Warn("AsnFileTransferRsp Received from Proxy collector : " + std::to_string(result));
    return result;
}

// The device uploads the files itself if it knows the server.
u32 bringFiles(CKSL8DevInfoMgmt& registry, const K8Device& device, const std::vector<StFile>& files,
               const _StxFtpConfigInfo& server) {
    const u32 devId = device.record->ulDevId;
    if (!CPMSCommonFunctions::isBehindNeChannel(*device.record)) {
        const DeviceTurn turn(devId);
        if (const u32 code = registry.handleXftpParaOnDevice(device, server, EnXftpOperation::Add)) return code;
        return CKSL8TaskMibTable(device.session, device.record).getFile(files, server.strServerIP);
    }
    const std::string folder = uploadFolder("KSL", devId), path = server.strBaseDir + '/' + folder;
    u32 result = makeUploadFolder(server, folder);
    std::set<std::string> asked; // because tasks may share a file
    for (const StFile& file : files)
        if (asked.insert(file.name).second)
            result = device.record->bIsProxyCollector ? getFileFromProxyCollector(devId, file.name, path)
                                                      : getTransFile(devId, file.name, path);
    return result;
}

} // namespace

Result getFilesFromDevice(CKSL8DevInfoMgmt& registry, std::vector<CollectTaskPtr>& tasks, std::vector<StFile>& files) {
    if (tasks.empty()) {
        LogProcess::Info("List of collect task is empty");
        return rc::Ok;
    }
    const u32 devId = tasks.front()->ulDevID;
    const std::string ofDevice = " DevID = " + std::to_string(devId);
    _StxFtpConfigInfo server;
    const auto hasFile = [&](const K8Device& device, const CollectTaskPtr& task) {
        CKSL8TaskMibTable table(device.session, device.record);
        stK8DevInfoKey key;
        StFile file;
        u32 code = registry.keyOf(*task, key);
        if (code == rc::Ok) {
            file.task = registry.getTaskIndex(key);
            code = table.getCurFileIndex(file);
        }
        if (code != rc::Ok) {
            failure(code, "CKSL8DevInfoMgmt::getFileNames,Failed to get index for file" + ofDevice);
            return false;
        }
        if (!task->oXFtpConfig.strServerIP.empty()) server = task->oXFtpConfig;
        code = table.getFileName(file);
        if (code == rc::Ok && !isFileName(file.name)) code = rc::PathRefused;
        if (code != rc::Ok) {
            failure(code, "CKSL8DevInfoMgmt::getFileNames,Failed to get filename information" + ofDevice);
            return false;
        }
        files.push_back(std::move(file));
        return true;
    };
    return CKSL8RouterAdapterCommonFunctions::withDevice(devId, [&](const K8Device& device) {
        std::erase_if(tasks, [&](const CollectTaskPtr& task) { return !hasFile(device, task); });
        if (files.empty()) return rc::Ok;
        if (server.strServerIP.empty())
            LogProcess::Warn("XFTP Path Info is Empty !!!!, Request not send to NEMGR for Device/File " +
                             std::to_string(devId));
        else if (const u32 code = bringFiles(registry, device, files, server))
            failure(code, "CKSL8DevInfoMgmt::getFile,Failed to get file" + ofDevice);
        return rc::Ok;
    });
}

} // namespace ksl8
