/*
 * Moves the records of one report from the queue to their data table and settles what becomes of
 * each. A pool thread calls taskResultProcess(), which prepares a TableWriter for the report's key
 * and hands the records to store(). MayWorkLater keeps the unwritten records in the report and
 * returns false, so that the thread tries again; after other results the report is emptied. The
 * threads of a pool share m_isAway, so an outage is logged once and not at each attempt.
 */
#include "data_store/store/report_store.h"
#include "data_store/settings.h"
#include "data_store/store/table_writer.h"
#include <span>

namespace {

void logLost(const StructResourceData& record, const std::string& reason) {
    std::string text = "Record cannot be stored: " + record.strResID + ", indicator group " +
                       std::to_string(record.uIndiGroupID) + ", period " + std::to_string(record.uGranularity) + ", " +
                       record.varMonitorTime.AsString("%Y-%m-%d %H:%M:%S", true) + " UTC";
    // An indicator without a value still appears, as its id and an equals sign with nothing after
    // it.
    for (const StIndicatorValue& value : record.lstIndiValue)
        text += ", " + std::to_string(value.uIndiID) + "=" + value.strValue.value_or("");
    LogProcess::Error(rc::RowsNotStored, text + ": " + reason);
}

std::size_t recordLimit(bool aggregated) {
    const int limit = aggregated ? setting("MAX_DB_RECORDS_AGG") : setting("MAX_DB_RECORDS");
    LogProcess::Warn(
        (aggregated ? " AGG REPORT QUEUE MAX_DB_RECORDS = " : " ++++NORMAL REPORT QUEUE MAX_DB_RECORDS = ") +
        std::to_string(limit));
    return std::size_t(limit);
}

// Records that were written or discarded leave a null pointer. If the database rejects a record, the others are still
// written.
dao::CExecStatus store(TableWriter& writer, std::span<ReportPtr> records) {
    auto status = writer.write(records);
    if (status.GetErrCode() == dao::CExecStatus::MayWorkLater) return status;
    // Halving isolates the rejected records. If number 3 of 8 is bad, 1-8 and 1-4 fail, 1-2 are
    // written, 3-4 fails, 3 is logged as lost, then 4 and 5-8 are written.
    if (status.GetErrCode() != 0 && records.size() > 1) {
        const std::size_t half = records.size() / 2;
        status = store(writer, records.first(half));
        // The first half can only fail with MayWorkLater here, because rejected records end as
        // logged and count as done. The second half then stays untouched for the next attempt.
        return status.GetErrCode() != 0 ? status : store(writer, records.subspan(half));
    }
    if (status.GetErrCode() != 0) logLost(*records.front(), status.GetErrText());
    for (ReportPtr& record : records) record.reset();
    return {};
}

} // namespace

CDataReportQueue& CDataReportQueue::getInstance() {
    // Never destroyed, because its writers may wait for it until the process ends.
    static auto& queue = *new CDataReportQueue(false);
    return queue;
}

CDataReportQueue::CDataReportQueue(bool aggregated) : ReportQueue(recordLimit(aggregated)) {}

bool CDataReportPool::taskResultProcess(StDataResult& report) {
    TableWriter writer(report.key.ulIndiGroupID, report.key.ulGranularity);
    auto status = writer.prepare(report.records);
    if (status.GetErrCode() == 0) {
        status = store(writer, report.records);
        // The next attempt dereferences each pointer, so the null ones must go before the report
        // is kept for a retry.
        std::erase(report.records, nullptr);
    }
    if (status.GetErrCode() == dao::CExecStatus::MayWorkLater) {
        // exchange() returns the old value, so just one of several threads that notice the outage
        // logs it.
        if (!m_isAway.exchange(true)) LogProcess::Warn("Records wait for the database: " + status.GetErrText());
        return false;
    }
    if (m_isAway.exchange(false)) LogProcess::Warn("Records reach the database again");
    // An error at this point comes from prepare(), as store() returns either success or
    // MayWorkLater. No record has been written in this attempt.
    if (status.GetErrCode() != 0) // none of them can be stored
        LogProcess::Error(rc::RowsNotStored, std::to_string(report.records.size()) +
                                                 " records cannot be stored, indicator group " +
                                                 std::to_string(report.key.ulIndiGroupID) + ", period " +
                                                 std::to_string(report.key.ulGranularity) + ": " + status.GetErrText());
    report.records.clear();
    return true;
}
