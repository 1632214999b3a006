#include "adapters/y1731ext/upload_requests.h"

#include "adapter_registry/adapter_services.h"
#include "adapters/bulk_file/upload_request.h"
#include "adapters/y1731ext/family.h"
#include "pm_common/clock.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"

#include <filesystem>

namespace y1731ext {

using namespace bulk_file;

namespace {

void createDirForFTP(const _StxFtpConfigInfo& server) {
    if (server.strBaseDir.empty()) return LogProcess::Warn("createDirForFTP::The Base Directory path is NULL");
    const std::string directory = std::filesystem::path(server.strBaseDir) / "bulk_statistics";
    const bool exists = CPMSCommonFunctions::isDirectoryExists(directory);
    if (exists && CPMSCommonFunctions::isBaseDirWritable(directory)) return;
    if (!exists && CPMSCommonFunctions::createDir(directory) != 0)
        return LogProcess::Warn("Error creating new directory :" + directory);
    if (const int code = CPMSCommonFunctions::changeFTPDirOwnerAndGroup(directory, server.strUserName))
        LogProcess::Warn("Fail to change FTP directory, User name is: " + server.strUserName +
                         " FTP root directory is: " + directory + ". IP is: " + server.strServerIP +
                         ". Code: " + std::to_string(code));
}

} // namespace

std::map<u32, StHisFileReq> CY1731ExtDataCollectSender::groupTasksByDevice(const CollectTaskSet& tasks) {
    const refl::CDateTime hour = CColFrameProvidedUtil::getCollectPeriodStdTime(CollectClock::instance().now(), 60);
    std::map<u32, StHisFileReq> requests;
    for (const CollectTaskPtr& task : tasks) {
        const auto [request, isNew] = requests.try_emplace(task->ulDevID);
        if (isNew) request->second = {task->ulDevID, {}, task->oXFtpConfig, hour};
        for (const CollectionPtr& collection : task->lstCollection)
            request->second.tasks.insert(keyOf(task->ulDevID, *collection));
    }
    return requests;
}

u32 CY1731ExtDataCollectSender::sendDataCollectionReq(CDevInfoMgmt& tasks, const StHisFileReq& request) {
    DevicePtr record;
    if (const u32 code = CDeviceAdapterProvidedUtil::findDevice(request.ulDevID, record)) return code;
    int status = 0;
    PPSnmp session(status);
    if (status != 0) return failure(rc::NoSnmpSession, "Error in getting Snmp Engine SNMP++ Session Creation Failed");

    const DeviceTurn turn(request.ulDevID);
    UploadDevice device{kFamily, session, record};
    const std::vector<StTaskDirectory> directories = readDirectories(device, tasks, request.tasks);
    if (directories.empty())
        return failure(rc::NoCurrentDirectory,
                       "Failed to get current directory from device " + std::to_string(request.ulDevID));
    createDirForFTP(request.oXFtpConfig);
    return requestUpload(device, request.oXFtpConfig, directories, request.oCollectTime, 0);
}

CY1731ExtHisFileReqProcessor::CY1731ExtHisFileReqProcessor(CDevInfoMgmt& tasks, int pauseSeconds) : m_tasks(tasks) {
    CTimerHandlerTask& timers = *CTimerHandlerTask::instance();
    timers.activate(1);
    m_timer = timers.registerForTimer([this] { tryAgain(); }, pauseSeconds, pauseSeconds);
}

CY1731ExtHisFileReqProcessor::~CY1731ExtHisFileReqProcessor() {
    m_timer.reset();
    stop();
}

void CY1731ExtHisFileReqProcessor::addMsgToQueue(StHisFileReq request) {
    const u32 devId = request.ulDevID;
    {
        const std::lock_guard lock(m_lock);
        const auto [earlier, isNew] = m_requests.try_emplace(devId);
        request.tasks.merge(earlier->second.tasks);
        earlier->second = std::move(request);
        if (!isNew && !m_refused.erase(devId)) return; // it is already in the queue
    }
    RequestWorkers::addMsgToQueue(devId);
}

void CY1731ExtHisFileReqProcessor::processMsg(u32& devId) {
    StHisFileReq request;
    {
        const std::lock_guard lock(m_lock);
        request = std::move(m_requests.extract(devId).mapped());
    }
    if (CY1731ExtDataCollectSender::sendDataCollectionReq(m_tasks, request) != rc::DeviceTableFull) return;
    const std::lock_guard lock(m_lock);
    const auto [later, isAlone] = m_requests.try_emplace(devId, std::move(request));
    if (isAlone)
        m_refused.insert(devId);
    else
        later->second.tasks.merge(request.tasks);
}

void CY1731ExtHisFileReqProcessor::tryAgain() {
    std::set<u32> refused;
    {
        const std::lock_guard lock(m_lock);
        refused.swap(m_refused);
    }
    for (const u32 devId : refused) RequestWorkers::addMsgToQueue(devId);
}

} // namespace y1731ext
