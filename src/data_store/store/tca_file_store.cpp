/*
 * Writes threshold alarm records to CSV files and makes the files known. The key made from a
 * record determines its report in the queue, and so its file. For each report, taskResultProcess()
 * finds the folder, writes the records, notifies the text-file service and registers the file for
 * pushing, in this order, so that nothing is announced before the file is closed. If the folder or
 * the file fails, the report keeps its records for another attempt until isGivenUp() ends this.
 */
#include "data_store/store/tca_file_store.h"
#include "data_store/settings.h"
#include "data_store/store/data_files.h"
#include "data_store/store/data_folders.h"
#include "messages/commands.h"
#include "messages/qpmsnbipqm.h"
#include "pm_common/messages.h"

namespace {

// Each part of the key is in the name, so different keys never share a file. Group 7 and period
// 300 at 10:15 give a name that starts with PM_TCA7_300_ and ends in _1015.csv.
std::string getFileName(const TCAFileKey& key) {
    return "PM_TCA" + std::to_string(key.ulIndiGroupID) + "_" + std::to_string(key.nGranularity) +
           key.minute.AsString("_%Y%m%d_%H%M") + ".csv";
}

Result saveDataToFile(const CTCAFileStoreQueue::StDataResult& report, const std::string& path) {
    CIndiGroupTCAFile file(path);
    bool existed = false;
    if (const u32 code = file.openFile(existed); code != rc::Ok) return code;
    // The file can exist already, because later records for the same key form a new report. A
    // second header would then stand between the rows.
    if (!existed) file.writeHeader();
    for (const auto& record : report.records) file.writeRecords(*record);
    // The result of closing decides whether the caller announces the file.
    return file.closeFile();
}

// Notifies the northbound text-file service that a file is ready.
void notifyTXTDm(const std::string& path, const refl::CDateTime& time) {
    // The sender is always this process, whichever one writes the file.
    constexpr u16 SNMP_COLLECTOR = 3011, TEXT_FILE_SERVICE = 3015;
    const std::tm clock = time.As_tm();
    qPMSNBIPQM::QAsnNBIFileRpt ready;
    // std::tm counts years from 1900 and months from 0, so month 4 is sent as 5.
    ready.dateTime = {{},           clock.tm_year + 1900, clock.tm_mon + 1, clock.tm_mday, clock.tm_hour,
                      clock.tm_min, clock.tm_sec};
    ready.pmDataFileList.push_back(path);
    CmdMSG message(cmd::WriteTextFile, {TEXT_FILE_SERVICE, 0}, {});
    if (!AsnEncode(ready, message.body)) {
        LogProcess::Warn("Encode Failed, CDataCollectionPool::notifyTXTDm,");
        return;
    }
    message.header.srcProcId = SNMP_COLLECTOR;
    message.header.dstCmdHandle = 3;
    // A message that isn't sent has no effect on the report: the file is complete and is not
    // written again.
    if (CPMSCommunicator::getInstance()->sendAsyncMsg(std::move(message)))
        LogProcess::Debug("Sent File Ready Notification to TxtNBI Daemon..");
}

} // namespace

TCAFileKey::TCAFileKey(const StructTCAAlarmInfo& record)
    : ulIndiGroupID(record.stAlarmKey.ulIndiGroupID),
      nGranularity(record.stAlarmKey.nGranularity),
      minute(minuteOf(record.alarmTime)) {}

// The limit comes from the same setting as that of the aggregated data queue, but each queue
// counts its own records.
CTCAFileStoreQueue::CTCAFileStoreQueue() : ReportQueue(std::size_t(setting("MAX_DB_RECORDS_AGG"))) {}

CTCACollectionPool::CTCACollectionPool(CTCAFileStoreQueue& queue) : WriterPool(queue) {
    activate(setting("Data_File_Store_Thread_Count"));
}

// The threads must end here and not in a base class, because they call taskResultProcess() and use
// pushFiles, which are gone once this destructor is done.
CTCACollectionPool::~CTCACollectionPool() { finish(); }

bool CTCACollectionPool::taskResultProcess(StDataResult& report) {
    const TCAFileKey& key = report.key;
    std::string folder;
    u32 code = getFileDir(key.ulIndiGroupID, u32(key.nGranularity), key.minute, folder);
    const std::string name = getFileName(key), path = folder + "/" + name;
    if (code == rc::Ok) code = saveDataToFile(report, path);
    if (code == rc::Ok) {
        // Sends one message for each record, with the same path but the record's own alarm time.
        for (const auto& record : report.records) notifyTXTDm(path, record->alarmTime);
        pushFiles.addPushFile(folder, key.ulIndiGroupID, name, key.minute);
    } else if (!isGivenUp(path, report.records.size())) {
        return false;
    }
    report.records.clear();
    return true;
}
