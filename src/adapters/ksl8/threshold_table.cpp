/*
 * Writes threshold rows to devices over SNMP, for a task's indicators and for TWAMP sessions. Both
 * paths gather variables with addToVBList and then send them through writeKSL8ThresholdInfo, which
 * adds error details when a send fails. Task thresholds go out in a single send. Session
 * thresholds are first turned into rows, then sent in batches, and a refused batch is repeated row
 * by row to find out which rows the device takes.
 */
#include "adapters/ksl8/threshold_table.h"

#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "adapters/ksl8/device_access.h"
#include "data_store/query.h"
#include "loggers/pms_logger.h"
#include "pm_common/failure.h"
#include "pm_common/texts.h"
#include "snmp/session.h"

#include <algorithm>
#include <limits>

namespace ksl8 {

using namespace bulk_statistics;

namespace {

// A row needs up to three variables (upper, lower, row status), so a batch holds at most 120.
constexpr std::size_t kRowsPerSet = 40;

// Rounds towards zero, and limits the value to the type's range.
template <class Whole> Whole toWhole(double value) {
    constexpr double least = std::numeric_limits<Whole>::min();
    // The negated minimum is a power of two, which a double holds exactly, whereas the maximum of
    // a 64-bit type would be rounded up. Written as a negation, the test also catches NaN, which
    // gives the maximum. For 32 bits, 2147483648.0 becomes 2147483647.
    if (!(value < -least)) return std::numeric_limits<Whole>::max();
    return value > least ? static_cast<Whole>(value) : std::numeric_limits<Whole>::min();
}

struct TwampTable {
    u32 indicatorId;
    std::string_view entry;
    const char* name;
};
// The names appear only in the log. An indicator that is not listed here is skipped when session
// rows are built.
constexpr TwampTable kTwampTables[] = {
    {19860, "1.3.6.1.4.1.32473.5.25.333.1.1.10.1", "zxTwampTwoWayLossRatioLimitThreshold"},
    {19864, "1.3.6.1.4.1.32473.5.25.333.1.1.11.1", "zxTwampTwoWayDelayValueLimitThreshold"},
    {19867, "1.3.6.1.4.1.32473.5.25.333.1.1.12.1", "zxTwampTwoWayJitterValueLimitThreshold"},
};

} // namespace

// ---- a task's indicators

void CKSL8ThresholdMibTable::fillVBList(const std::string& task, u32 objectType, Thresholds thresholds,
                                        EnThresholdChange change, const IndicatorCfgMap& byIndicator) {
    // The row index is the encoded task name, the object type, the device's indicator number, and
    // then 1 or 2 for the direction of the threshold, so one indicator can have two rows.
    const std::string rows = CPMSCommonFunctions::EncodeAscii(task) + '.' + std::to_string(objectType) + '.';
    for (const StTaskThreshold& threshold : thresholds) {
        const std::string row = rows + std::to_string(deviceIndicator(byIndicator, threshold.ulIndicatorID)) +
                                (threshold.bIsHighOrLow ? ".1" : ".2");
        if (change == EnThresholdChange::Delete) {
            addToVBList(kThresholdRowStatus, row, std::int32_t(kDestroy));
            continue;
        }
        const auto addWords = [&](double value, const MibObject& low, const MibObject& high) {
            // The value is sent as two unsigned 32-bit halves, with negative numbers in two's
            // complement. 4294967298 gives low 2 and high 1, and -1 gives 4294967295 twice.
            const auto bits = static_cast<std::uint64_t>(toWhole<std::int64_t>(value));
            addToVBList(low, row, Gauge32{static_cast<u32>(bits)});
            addToVBList(high, row, Gauge32{static_cast<u32>(bits >> 32)});
        };
        addWords(threshold.dFirstValue, kThresholdFirstLow, kThresholdFirstHigh);
        addWords(threshold.dSecondValue, kThresholdSecondLow, kThresholdSecondHigh);
        // A change that is neither Add nor Delete sends the values alone, so it relies on rows
        // that exist already.
        if (change == EnThresholdChange::Add) addToVBList(kThresholdRowStatus, row, std::int32_t(kCreateAndGo));
    }
}

int CKSL8ThresholdMibTable::writeKSL8ThresholdInfo() {
    Pdu sent;
    const int result = sendLogged("DEV_COMMUN_ERROR:Set operation failed.", sent);
    if (result != 0) CKSL8RouterAdapterCommonFunctions::GetErrInfoOfBulkTaskFailed(*m_pStSnmpDeviceInfo, sent);
    return result;
}

int CKSL8ThresholdMibTable::changeThresholdOnDevice(const std::string& task, u32 objectType, Thresholds thresholds,
                                                    EnThresholdChange change, const IndicatorCfgMap& byIndicator) {
    fillVBList(task, objectType, thresholds, change, byIndicator);
    return writeKSL8ThresholdInfo();
}

// ---- TWAMP sessions

u32 CKSL8ThresholdMibTable::getSessionIDForTwamp(const std::string& resId) {
    u32 session = 0;
    // The session stays 0 unless the query delivers a row, and with several rows the last one
    // counts.
    query("CKSL8ThresholdMibTableDAO::getSessionIDForTwamp__WrapSql", {{"ResID", resId}},
          [&](u32 id) { session = id; });
    if (session == 0) failure(rc::Failed, "failed to get twamp task id");
    return session;
}

Result CKSL8ThresholdMibTable::getIdAndValueAndSetOnDevice(Thresholds thresholds, const CollectionList& collections,
                                                           EnThresholdChange change) {
    if (thresholds.empty() || collections.empty())
        return failure(rc::MissingRecord, "lStTCAconf is empty or LstPMCollection is empty");
    // All session ids are looked up before anything is sent, so one missing id leaves the device
    // unchanged.
    std::vector<u32> sessions;
    for (const CollectionPtr& collection : collections) {
        sessions.push_back(getSessionIDForTwamp(collection->oPMRes.strResID));
        if (sessions.back() != 0) continue;
        LogProcess::Warn("failed to get taskid");
        return rc::Failed;
    }
    std::vector<SessionRow> rows;
    for (const u32 session : sessions)
        for (const StTaskThreshold& threshold : thresholds) {
            const auto* table = std::ranges::find(kTwampTables, threshold.ulIndicatorID, &TwampTable::indicatorId);
            // Thresholds that are not upper ones are left out as well. If no row remains, nothing
            // is sent and the result is Ok, because 0 of 0 rows were written.
            if (table == std::end(kTwampTables) || !threshold.bIsHighOrLow) continue;
            rows.push_back({std::string(table->entry) + '.', session, toWhole<std::int32_t>(threshold.dFirstValue),
                            toWhole<std::int32_t>(threshold.dSecondValue)});
            CPMSLogger::writeLog({EnLogLevel::Debug}, "The %s's iUpperValue is %d,iLowerValue is %d,taskId is %u",
                                 table->name, rows.back().upper, rows.back().lower, session);
        }
    const int rowStatus = change == EnThresholdChange::Delete ? kDestroy
                          : change == EnThresholdChange::Add  ? kCreateAndGo
                                                              : 0;
    std::size_t written = 0;
    // 100 rows go out as 40, 40 and 20. A batch that is accepted only in part doesn't stop the
    // loop, but the final comparison then returns Failed.
    for (std::span<const SessionRow> left = rows; !left.empty();) {
        const auto batch = left.first(std::min(left.size(), kRowsPerSet));
        const std::size_t accepted = writeSessions(batch, rowStatus);
        if (accepted == 0) break; // it would refuse the others too
        written += accepted;
        left = left.subspan(batch.size());
    }
    return written == rows.size() ? rc::Ok : rc::Failed;
}

int CKSL8ThresholdMibTable::sendSessions(std::span<const SessionRow> rows, int rowStatus) {
    for (const SessionRow& row : rows) {
        const std::string session = std::to_string(row.session);
        // Deleting needs no values, only the row status in column 99.
        if (rowStatus != kDestroy) {
            addToVBList(row.columns + "2", session, row.upper);
            addToVBList(row.columns + "3", session, row.lower);
        }
        if (rowStatus != 0) addToVBList(row.columns + "99", session, std::int32_t(rowStatus));
    }
    return writeKSL8ThresholdInfo();
}

// An existing row can't be created again, and a missing one must be created.
std::size_t CKSL8ThresholdMibTable::writeSessions(std::span<const SessionRow> rows, int rowStatus) {
    const int result = sendSessions(rows, rowStatus);
    // Remembered in a member so that the loop below, which calls this method again for single
    // rows, stops as soon as one of them times out.
    m_isSilent = result == snmp::Timeout;
    if (result == 0 || m_isSilent) return result == 0 ? rows.size() : 0;
    // A refused single row is tried once more the other way: a plain change becomes a creation,
    // and a creation becomes a plain change. For a deletion, isAsWanted decides from the result
    // whether the row counts as done.
    if (rows.size() == 1)
        return rowStatus == kDestroy ? isAsWanted(result, kDestroy)
                                     : sendSessions(rows, rowStatus == 0 ? int{kCreateAndGo} : 0) == 0;
    // Single rows never get here, so the recursion is one level deep. A refused batch of 40 can
    // lead to 81 sends: the batch itself, and two for each row.
    std::size_t written = 0;
    for (std::size_t i = 0; i < rows.size() && !m_isSilent; ++i)
        written += writeSessions(rows.subspan(i, 1), rowStatus);
    return written;
}

} // namespace ksl8
