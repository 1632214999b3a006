/*
 * Turns a collection call into queued requests for northbound files and leaves the rest to the
 * common upload adapter. getPerfData only fills m_requests, so its rc::Ok doesn't mean that any
 * data was collected.
 */
#include "adapters/dlm/CDLMAdapterInterface.h"

#include "adapters/bulk_file/settings.h"
#include "adapters/dlm/data_collection.h"

namespace dlm {

CDLMAdapterInterface::CDLMAdapterInterface(const bulk_file::Family& family, bulk_file::CDevInfoMgmt& tasks,
                                           bulk_file::NormalTaskAdapter& adapter)
    : UploadAdapter(family, tasks, adapter,
                    {setting("ASYNC_PROCESS_THREAD_NUM"), setting("DEV_RESP_PROCESS_THREAD_NUM")}),
      m_unwantedFiles(setting("DEVICE_FILE_DELETION_THREAD")) {
    if (setting("PMS_NB_XLIN_WHETHER_TO_DELETE_XLIN_TAR_FILE") != 0) m_xlinArchives.emplace();
}

u32 CDLMAdapterInterface::getPerfData(const CollectTaskSet& tasks, CDataReportListener&) {
    const std::tm now = CollectClock::instance().now().As_tm();
    const int begin = bulkFileSetting("PMS_NB_DLM_DATA_COLLECTION_DEALY_SECONDS"); // second of the hour
    // The wait counts from the full hour: with a setting of 300 and a call at 02:10 past it, 300 -
    // 120 - 10 = 170 seconds remain. Once that second has passed, the value is negative.
    sleepUnlessStopping(std::chrono::seconds(begin - now.tm_min * 60 - now.tm_sec));
    CDLMDataCollection::processReqToDiffQueue(tasks, m_requests);
    return rc::Ok;
}

u32 CDLMAdapterInterface::parseBulkFile(const CollectTaskSet& tasks, CDataReportListener& listener,
                                        const std::string& trapInfo) {
    // Done before parsing, so the entry goes whatever the parsing returns.
    m_segmentUploads.removeFileReq(trapInfo);
    return UploadAdapter::parseBulkFile(tasks, listener, trapInfo);
}

} // namespace dlm
