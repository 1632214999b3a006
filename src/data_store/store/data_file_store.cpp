/*
 * Turns a batch of queued records with the same file key into rows of one CSV file. A writer
 * thread passes the batch to taskResultProcess(), which derives folder and name from the key,
 * appends the rows and then announces the file for pushing. The header needs the definition of the
 * indicator group and the rows need the device name; both come from caches shared by the threads.
 * A batch that fails is reported as unfinished, unless only its own path is affected.
 */
#include "data_store/store/data_file_store.h"
#include "data_store/config/indicator_groups.h"
#include "data_store/config/indicators.h"
#include "data_store/settings.h"
#include "data_store/store/data_folders.h"
#include "device_info/lookups.h"

namespace {

enum ReportKind : u32 { Average = 3, Maximum = 4, Minimum = 5 };

// Group 12, device 7, granularity 15, 2026-01-31 10:15 and Maximum give
// "PM_IG12_7_15_20260131_1015_MAX.csv". Kinds without a suffix, such as 0 and 2, lead to the same
// name, so their batches are appended to the same file.
std::string getFileName(const DataFileKey& key) {
    const char* suffix = key.uReportKind == Average   ? "_A"
                         : key.uReportKind == Maximum ? "_MAX"
                         : key.uReportKind == Minimum ? "_MIN"
                                                      : "";
    return "PM_IG" + std::to_string(key.ulIndiGroupID) + "_" + std::to_string(key.ulDevID) + "_" +
           std::to_string(key.ulGranularity) + key.varMonitorTime.AsString("_%Y%m%d_%H%M") + suffix + ".csv";
}

} // namespace

// Seconds are cut because the file name has none: records of 10:15:00 and 10:15:42 must get equal
// keys to be written as one batch.
DataFileKey::DataFileKey(const StructResourceData& record)
    : ulDevID(record.uDevID),
      ulIndiGroupID(record.uIndiGroupID),
      ulGranularity(record.uGranularity),
      uReportKind(record.uReportKind),
      varMonitorTime(minuteOf(record.varMonitorTime)) {}

CDataFileStoreQueue::CDataFileStoreQueue() : ReportQueue(std::size_t(setting("MAX_DB_RECORDS_AGG"))) {}

// The threads are started here and not by the base class, because they call taskResultProcess(),
// which needs the caches and pushFiles to be constructed.
CDataCollectionPool::CDataCollectionPool(CDataFileStoreQueue& queue) : WriterPool(queue) {
    activate(setting("DATA_PROCESS_THREAD_NUM"));
}

// The threads must have ended before the members they use are destroyed.
// CDataProcessorInterface::finish() may have called this already.
CDataCollectionPool::~CDataCollectionPool() { finish(); }

// True means that the batch is done, written or given up. False leaves the records in the report,
// so that they can be tried again.
bool CDataCollectionPool::taskResultProcess(StDataResult& report) {
    const DataFileKey& key = report.key;
    std::string folder;
    const std::string name = getFileName(key);
    u32 code = getFileDir(key.ulIndiGroupID, key.ulGranularity, key.varMonitorTime, folder);
    if (code == rc::Ok) code = saveDataToFile(report, folder + "/" + name);
    if (code == rc::Ok)
        pushFiles.addPushFile(folder, key.ulIndiGroupID, name, key.varMonitorTime);
    else if (!isGivenUp(folder + "/" + name, report.records.size()))
        return false;
    report.records.clear();
    return true;
}

Result CDataCollectionPool::saveDataToFile(const StDataResult& report, const std::string& path) {
    std::shared_ptr<const StIndiGroupFileInfo> group;
    // Group and name are looked up before openFile(), which creates and locks the file. A slow
    // query would otherwise keep other writers waiting.
    if (const u32 code = getGroup(report.key.ulIndiGroupID, group); code != rc::Ok) return code;
    const std::string deviceName = getDeviceName(report.key.ulDevID);
    const bool isMaxOrMin = report.key.uReportKind == Maximum || report.key.uReportKind == Minimum;
    CIndiGroupDataFile file(path);
    bool existed = false;
    if (const u32 code = file.openFile(existed); code != rc::Ok) return code;
    if (!existed) file.writeHeader(*group, isMaxOrMin, report.records.size());
    file.writeRecords(report.records, *group, deviceName, isMaxOrMin);
    return file.closeFile();
}

// An undefined group has no headers and no columns. This only fails if the database is unavailable.
u32 CDataCollectionPool::getGroup(u32 indiGroupId, std::shared_ptr<const StIndiGroupFileInfo>& info) {
    const u32 code = m_groups.get(indiGroupId, info, [&](StIndiGroupFileInfo& fresh) {
        LogProcess::Info("=============Getting Indigroup Info ++++++++++++++++");
        StIndicatorGroupInfo group;
        if (const u32 failed = getIndiGroupInfoByIndiGroupID(indiGroupId, group); failed != rc::Ok) return failed;
        std::list<StructIndicatorInfo> indicators;
        if (const u32 failed = getIndiListByIndiGroupID(indiGroupId, indicators, 0); failed != rc::Ok) return failed;
        fresh.strHeader1 = group.strGroupText1;
        fresh.strHeader2 = group.strGroupText3;
        // The order of this list becomes the order of the columns, in the header as well as in the
        // rows.
        for (const StructIndicatorInfo& indicator : indicators) fresh.lstIndiID.push_back(indicator.ulIndicatorID);
        return u32(rc::Ok);
    });
    if (code == rc::Ok) return code;
    LogProcess::Info("=========== Failed to get indigroup and indicator Info ++++++++++++++++");
    info = std::make_shared<StIndiGroupFileInfo>();
    // Without a definition the rows are still written, with just the six fixed columns. Other
    // errors are passed on, and nothing is written.
    return code == rc::NoRows ? u32(rc::Ok) : code;
}

std::string CDataCollectionPool::getDeviceName(u32 devId) {
    std::shared_ptr<const std::string> name;
    const u32 code = m_deviceNames.get(devId, name, [&](std::string& fresh) {
        // An empty name counts as a failed lookup. Either way the rows get an empty DeviceName
        // instead of being held up.
        const u32 failed = PMSGetDevName(devId, fresh);
        return failed == rc::Ok && fresh.empty() ? u32(rc::Failed) : failed;
    });
    return code == rc::Ok ? *name : std::string();
}
