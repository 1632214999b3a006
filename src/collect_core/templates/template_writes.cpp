/*
 * Stores templates and schedules in the database and deletes templates. A nested template request
 * is first flattened into rows, one for each indicator or threshold, so that one statement can
 * take the whole list. A template needs up to three inserts, which share a transaction, while a
 * schedule or a deletion is a single statement. Each status passes through written, which logs a
 * failure and yields the bool from which the result is made.
 */
#include "collect_core/templates/template_writes.h"
#include "data_store/query.h"
#include <array>
#include <charconv>
#include <optional>

namespace {

struct IndicatorRow {
    int nTmplID, nPMsResTypeID, nIndiGrpID, nIndiID;
};
struct ThresholdRow {
    int nTmplID, nPMsResTypeID, nIndiGrpID, nIndiID, iSequenceID, iCrossValue, iIsHighOrLow, iAlarmLevel;
    std::optional<double> dTriggerValue, dClearValue; // without them, the database rejects the threshold
};

// Each row repeats the template and group ids. Two groups with 3 and 1 indicators give 4 rows, and
// a group without indicators gives none.
std::vector<IndicatorRow> indicatorRows(const _stTmplOperateInfo& request) {
    std::vector<IndicatorRow> rows;
    for (const _stDataIndiGrpInfo& group : request.dataTmplInfo.lstDataIndiGrpInfo)
        for (const int indicator : group.lstIndiID)
            rows.push_back({request.nTmplID, request.PmsResTypeID, group.nIndiGrpID, indicator});
    return rows;
}

std::vector<ThresholdRow> thresholdRows(const _stTmplOperateInfo& request) {
    // The whole text must be a number: "12.5" is accepted, "12.5x" and " 5" are not. An empty text
    // needs its own check, since parsing ends at its end without having read anything.
    const auto number = [](const std::string& text) {
        double value = 0;
        const char* const end = text.data() + text.size();
        const bool valid = std::from_chars(text.data(), end, value).ptr == end && !text.empty();
        return valid ? std::optional(value) : std::nullopt;
    };
    std::vector<ThresholdRow> rows;
    // The three loops follow the nesting of group, indicator and threshold. An indicator without
    // thresholds leaves no row.
    for (const _stTCAIndiGrpInfo& group : request.TCATmplInfo.lstTCAIndiGrpInfo)
        for (const _stTCAIndiID& indicator : group.lstTCAIndiID)
            for (const _stTCADetailInfo& one : indicator.lstTCADetailInfo)
                rows.push_back({request.nTmplID, request.PmsResTypeID, group.nIndiGrpID, indicator.nIndiID,
                                one.iSequenceID, one.iCrossValue, one.iIsHighOrLow, one.iAlarmLevel,
                                number(one.strTriggerValue), number(one.strClearValue)});
    return rows;
}

// Returns whether it was written. Otherwise the failure is logged.
bool written(const dao::CExecStatus& status, const std::string& text,
             const LocationInfo& where = std::source_location::current()) {
    // The default argument is evaluated where written is called, so the log shows the place of the
    // failed statement and not this line.
    if (status.GetErrCode() != 0) logOutcome({rc::StatementFailed, Say::Error, text}, status.GetErrText(), where);
    return status.GetErrCode() == 0;
}

} // namespace

namespace CDBConfigReaderInterface {

Result InsertandUpdateTemplateDBInfo(const _stTmplOperateInfo& request) {
    const std::string type = std::to_string(request.PmsResTypeID), kind = std::to_string(request.nTmplType);
    // Type 0 has no period, so an empty value is passed instead of the number in the request.
    const refl::CValue period = request.nTmplType != 0 ? refl::CValue(request.nPeriod) : refl::CValue();
    dao::CSqlSession session;
    // Declared after the session it works on, so it is also destroyed before the session.
    dao::CTransaction transaction(session);
    // The && chain stops at the first failure, so no later insert is sent. For types other than 1,
    // the last part is true without an insert, and thresholds in the request are ignored.
    const bool done =
        written(session.Insert("CDBConfigReaderInterfaceDAO::InsertOrUpdateMonitorTemplate__ExecSql",
                               {{"request", request}, {"period", period}}),
                "call InsertMonitorTemplate failed in InsertandUpdateTemplateDBInfo, nPMsResType: " + type +
                    ", nTmlType: " + kind) &&
        written(session.Insert("CDBConfigReaderInterfaceDAO::InsertOrUpdateTemplateIndicator__ExecSql",
                               {{"rows", indicatorRows(request)}}),
                "insert PMS_TEMPLATE_INDICATOR failed in InsertandUpdateTemplateDBInfo, PMsResType: " + type +
                    ", TmlType: " + kind) &&
        (request.nTmplType != 1 ||
         written(session.Insert("CDBConfigReaderInterfaceDAO::InsertOrUpdateTemplateThreshold__ExecSql",
                                {{"rows", thresholdRows(request)}}),
                 "insert tml TCA failed in InsertandUpdateTemplateDBInfo, PMsResType: " + type + ", TmlType: " + kind));
    // The commit is only tried if all inserts worked, and its own failure is reported too. Ok
    // therefore means that the template was committed.
    return done && written(transaction.Commit(), "template not stored") ? rc::Ok : rc::StatementFailed;
}

Result InsertandUpdateScheduleDBInfo(const _stScheduleOperateInfo& request) {
    // The statement takes exactly three segments. Those that the request lacks stay empty texts.
    std::array<_stScheduleTimeSegment, 3> segments;
    // The smaller size limits the copy, so it neither reads past the list nor writes past the
    // array. Of five segments the last two are dropped; with one, the second and third stay empty.
    std::copy_n(request.lstTimeSegment.begin(), std::min(segments.size(), request.lstTimeSegment.size()),
                segments.begin());
    dao::CSqlSession session;
    const auto status =
        session.Insert("CDBConfigReaderInterfaceDAO::InsertandUpdateScheduleDBInfo__ExecSql",
                       {{"request", request}, {"first", segments[0]}, {"second", segments[1]}, {"third", segments[2]}});
    return written(status, "schedule not stored") ? rc::Ok : rc::StatementFailed;
}

Result DelTemplateInfoInRemoteNodeDB(u32 tmplId) {
    dao::CSqlSession session;
    const auto status =
        session.Delete("CDBConfigReaderInterfaceDAO::DelTemplateInfoInRemoteNodeDB__ExecSql", {{"tmplId", tmplId}});
    return written(status, "template not deleted") ? rc::Ok : rc::StatementFailed;
}

} // namespace CDBConfigReaderInterface
