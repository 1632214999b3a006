#include "adapter_registry/report_sets.h"

#include <algorithm>

using namespace std::chrono;

struct StReportSet {
    std::mutex writing; // by one thread at a time
    StCollectionReport report;
    bool isWaiting = false; // in the queue
    steady_clock::time_point queued, lastRecord;
};

namespace {

constexpr milliseconds kMoment(500);

// Each indicator that any of the records has is a column.
void addTo(StCollectionReport& report, const StructResourceData& record) {
    StReportResource& resource = report.lstResource.emplace_back(record.strResID, record.strResName);
    for (const StIndicatorValue& value : record.lstIndiValue) {
        auto& columns = report.lstIndicator;
        const auto known = std::ranges::find(columns, value.uIndiID, &StReportIndicator::ulIndicatorID);
        const auto column = static_cast<std::size_t>(known - columns.begin());
        if (known == columns.end())
            columns.push_back({value.uIndiID, value.uValueType, value.usPrecision, value.strIndiName});
        resource.lstValue.resize(std::max(resource.lstValue.size(), column + 1));
        resource.lstValue[column] = value.strValue;
    }
}

} // namespace

void ReportSets::add(const StructResourceData& record) {
    const auto now = steady_clock::now();
    const std::lock_guard lock(m_lock);
    while (!m_sets.empty() && now - m_sets.begin()->second->lastRecord > hours(1)) m_sets.erase(m_sets.begin());
    std::shared_ptr<StReportSet>& set =
        m_sets[{record.varMonitorTime, record.uDevID, record.uIndiGroupID, record.uGranularity}];
    if (!set) {
        set = std::make_shared<StReportSet>();
        set->report.uDevID = record.uDevID;
        set->report.uIndiGroupID = record.uIndiGroupID;
        set->report.uGranularity = record.uGranularity;
        set->report.varMonitorTime = record.varMonitorTime;
    }
    addTo(set->report, record);
    set->lastRecord = now;
    if (std::exchange(set->isWaiting, true)) return;
    set->queued = now;
    addMsgToQueue(set);
}

void ReportSets::processMsg(std::shared_ptr<StReportSet>& set) {
    const std::lock_guard writing(set->writing);
    sleepUnlessStopping(duration_cast<milliseconds>(set->queued + kMoment - steady_clock::now()));
    StCollectionReport report;
    {
        const std::lock_guard lock(m_lock);
        set->isWaiting = false;
        report = set->report;
    }
    write(report);
}
