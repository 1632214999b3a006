#include "adapters/y1731ext/adapter_interface.h"

#include "adapters/y1731ext/settings.h"
#include "pm_common/failure.h"
#include "pm_common/times.h"

#include <cstdlib>

namespace y1731ext {

u32 getTrapInfoFrmFileName(const std::string& trapInfo, StBulkTrapInfo& info) {
    const std::size_t nameEnd = trapInfo.find('@');
    if (nameEnd == std::string::npos) return failure(rc::Failed, "Failed to get File Name received from TRAP");
    info.strFileName = trapInfo.substr(0, nameEnd);

    const auto number = [](int StBulkTrapInfo::*field) {
        return [field](StBulkTrapInfo& to, const std::string& value) { to.*field = std::atoi(value.c_str()); };
    };
    struct Field {
        std::string_view key;
        const char* cutOff; // logged if the value is cut off; null: it may end at the end of the text
        std::function<void(StBulkTrapInfo&, const std::string&)> store;
    };
    const Field fields[] = {
        {"FTPINDEX", "Failed to get Value for: FTPINDEX", number(&StBulkTrapInfo::nFtpIndex)},
        {"FTPCLIENTFILE", "Failed to get Value for: FTPCLIENTFILE",
         [](StBulkTrapInfo& to, const std::string& value) { to.strFtpClientFile = value; }},
        {"FTPSTATUS", "Failed to get Value for:FTPSTATUS", number(&StBulkTrapInfo::nFtpStatus)},
        {"TRAPTYPE", nullptr, number(&StBulkTrapInfo::nTrapType)},
        {"CURRTIME", nullptr,
         [](StBulkTrapInfo& to, const std::string& value) {
             CPMSCommonFunctions::getVardateTimeFrmStringDateTime(value, to.oCurrTime);
         }},
    };
    for (const Field& field : fields) {
        std::size_t begin = trapInfo.find(field.key);
        if (begin == std::string::npos) continue;
        begin += field.key.size();
        const std::size_t end = trapInfo.find('@', begin);
        if (end == std::string::npos && field.cutOff) return failure(rc::Failed, field.cutOff);
        field.store(info, trapInfo.substr(begin, end - begin));
    }
    return rc::Ok;
}

CY1731ExtBulkAdapterInterface::CY1731ExtBulkAdapterInterface(const bulk_file::Family& family, CY1731ExtBulkInfo& tasks,
                                                             bulk_file::NormalTaskAdapter& adapter)
    : AdapterInterface(family, tasks, adapter),
      m_requests(tasks) {
    const int threads = setting("ACCESS_Y1731EXT_FILE_REQ_THREAD_NUM");
    m_requests.activate(threads);
    m_responses.activate(threads);
}

static u32 noTasks() {
    return failure(rc::NoTasks, "CollectTask list received, returning failure (PMS_RESOURCE_LIST_IS_EMPTY_BY_PM)");
}
u32 CY1731ExtBulkAdapterInterface::ApplyConfigOnDevice(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    return tasks.empty() ? noTasks() : AdapterInterface::ApplyConfigOnDevice(tasks, errors);
}
u32 CY1731ExtBulkAdapterInterface::DeleteConfigOnDevice(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    return tasks.empty() ? noTasks() : AdapterInterface::DeleteConfigOnDevice(tasks, errors);
}

u32 CY1731ExtBulkAdapterInterface::getPerfData(const CollectTaskSet& tasks, CDataReportListener&) {
    for (auto& [devId, request] : CY1731ExtDataCollectSender::groupTasksByDevice(tasks))
        m_requests.addMsgToQueue(std::move(request));
    return rc::Ok;
}

u32 CY1731ExtBulkAdapterInterface::parseBulkFile(const CollectTaskSet& tasks, CDataReportListener&,
                                                 const std::string& trapInfo) {
    StBulkTrapInfo info;
    if (const u32 code = getTrapInfoFrmFileName(trapInfo, info))
        return failure(code, "CY1731ExtBulkAdapterInterface::parseBulkFile, no information about the upload");
    m_responses.addMsgToQueue({trapInfo, {tasks.begin(), tasks.end()}});
    return rc::Ok;
}

} // namespace y1731ext
