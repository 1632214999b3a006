/*
 * Turns adapter reports into flat records, one for each resource with an ID, and hands them to the
 * data store in batches. A report holds one indicator list shared by its resources, so recordOf
 * copies the report's fields into each record and pairs the indicators with that resource's
 * values. processPMData sends the batch once as it came and, if it contains a missing report, a
 * second time with changed kinds.
 */
#include "bulk_engine/tasks/CFWDataReportListener.h"

#include "bulk_engine/entry/bulk_engine.h"
#include "collect_core/store_records.h"
#include "tracelog/tracelog.h"

#include <algorithm>

namespace {

using Reports = std::vector<std::shared_ptr<const StCollectionReport>>;
constexpr u32 kOrdinary = 0, kMissing = 2;

ReportPtr recordOf(const StCollectionReport& report, const StReportResource& resource, u32 kind, bool isFinal) {
    auto record = std::make_unique<StructResourceData>();
    record->uDevID = report.uDevID;
    record->strResID = resource.strResID;
    record->strResName = resource.strResName;
    record->varMonitorTime = report.varMonitorTime;
    record->varNEMonitorTime = report.varNEMonitorTime;
    record->uIndiGroupID = report.uIndiGroupID;
    record->uGranularity = report.uGranularity;
    record->uReportKind = kind;
    record->uCollType = report.uCollType;
    record->bReportFlag = report.bReportFlag;
    record->uErrCode = report.uErrCode;
    record->bFinalValue = isFinal;
    // Values belong to indicators by position, so the shorter list sets the limit: 5 indicators
    // with 3 values give 3 entries, and neither list is read past its end.
    const std::size_t count = std::min(report.lstIndicator.size(), resource.lstValue.size());
    record->lstIndiValue.reserve(count);
    for (std::size_t i = 0; i < count; ++i) {
        const StReportIndicator& indicator = report.lstIndicator[i];
        // Names are cut to 19 characters; a shorter or empty name is kept whole, because substr
        // starts at 0.
        record->lstIndiValue.push_back({.uIndiID = indicator.ulIndicatorID,
                                        .uValueType = indicator.uValueType,
                                        .usPrecision = indicator.usPrecision,
                                        .strValue = resource.lstValue[i],
                                        .strIndiName = indicator.strIndiName.substr(0, 19)});
    }
    return record;
}

// With asOrdinary, kind 2 becomes 0 and other kinds stay as they are. Resources without an ID
// produce no record.
int sendPMData(const Reports& reports, bool isFinal, bool asOrdinary) {
    ReportList records;
    for (const auto& report : reports)
        for (const StReportResource& resource : report->lstResource)
            if (!resource.strResID.empty())
                records.push_back(
                    recordOf(*report, resource,
                             asOrdinary && report->uReportKind == kMissing ? kOrdinary : report->uReportKind, isFinal));
    return ::processPMData(&records, &g_pBulkColMemPool);
}

} // namespace

CFWDataReportListener* CFWDataReportListener::getInstance() {
    static CFWDataReportListener instance;
    return &instance;
}

int CFWDataReportListener::processPMData(const Reports& reports, bool bFinal) {
    if (reports.empty()) return 0;
    const int result = sendPMData(reports, bFinal, false);
    if (std::ranges::find(reports, kMissing, [](const auto& report) { return report->uReportKind; }) == reports.end())
        return result;
    LogProcess::Warn("Sending Missing Report PMData for processing..");
    // The records of this pass are not final, whatever bFinal says.
    return sendPMData(reports, false, true);
}
