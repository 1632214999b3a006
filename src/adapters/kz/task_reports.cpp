#include "adapters/kz/task_reports.h"

#include "pm_common/failure.h"
#include "pm_common/settings.h"

#include <algorithm>

namespace kz {

using namespace bulk_file;

namespace {

// Adds the rows of these tasks to the file, whose device and period are theirs then.
void findSameResourceAndMerge(const std::vector<const ObjectReports*>& objects, StNBDLMData& file) {
    const CKZBulkTaskReport& first = objects.front()->front();
    const bool isOfDevice = CPMSCommonFunctions::getKwtsConfigIntValueFromDB(
                                "PM_COLLECT_CORE", "PMS_NB_DATE_TIME_USING_DEVICE_TIME_OR_NMS_TIME", 0) != 0;
    file.devId = first.devId;
    file.granularity = first.granularity;
    file.type = getNBFileTypeByIndicatorGrpId(first.indicatorGrpId);
    file.end = first.time;
    file.start = first.time - std::chrono::minutes(isOfDevice ? first.granularity : 60);
    for (const ObjectReports* reports : objects)
        for (const CKZBulkTaskReport& report : *reports) file.objects[report.object].push_back(report.values);
}

} // namespace

void combinSameTypeReport(const std::vector<ObjectReports>& reports, std::vector<StNBDLMData> files,
                          const MemPoolPtr& pool, const std::function<void(StNBDLMData)>& write) {
    using enum EnNBFileType;
    std::map<EnNBFileType, std::vector<const ObjectReports*>> kinds;
    const auto kindOf = [](EnNBFileType type) { return type == Adsl ? Dsl : type; }; // they share a file
    for (const ObjectReports& object : reports) {
        if (object.empty()) continue;
        const EnNBFileType type = getNBFileTypeByIndicatorGrpId(object.front().indicatorGrpId);
        if (type == None)
            return LogProcess::Warn("get nbfiletype for " + std::to_string(object.front().indicatorGrpId) + " error!");
        kinds[kindOf(type)].push_back(&object);
    }
    for (const EnNBFileType kind : {Dsl, Segment, Eth}) {
        StNBDLMData file;
        if (const auto objects = kinds.find(kind); objects != kinds.end()) {
            findSameResourceAndMerge(objects->second, file);
            file.memory = pool;
        } else {
            const auto given = std::ranges::find(files, kind, [&](const StNBDLMData& f) { return kindOf(f.type); });
            if (given == files.end()) continue;
            file = std::move(*given);
        }
        write(std::move(file));
    }
}

// The report's texts lie in the pool.
static CKZBulkTaskReport convertResourceDataForKZTask(const StructResourceData& record, CBulkMemPool& pool) {
    const auto kept = [&](std::string_view text) {
        auto* const copy = static_cast<char*>(pool.allocate(text.size() + 1, 1));
        return std::string_view(copy, text.copy(copy, text.size()));
    };
    CKZBulkTaskReport report{.devId = record.uDevID,
                             .indicatorGrpId = record.uIndiGroupID,
                             .granularity = static_cast<int>(record.uGranularity),
                             .time = record.varMonitorTime};
    StBulkIndiValues values{.moId = kept(record.strResID)};
    for (const StIndicatorValue& value : record.lstIndiValue) {
        report.values.meNames.push_back(kept(std::to_string(value.uIndiID)));
        values.values.push_back(kept(value.strValue.value_or("`")));
    }
    report.values.periods.emplace_back(std::move(values));
    return report;
}

void CKZBulkUtilAdapter::writeNBFile(const StructResourceData& record) {
    const MemPoolPtr pool = m_pools.getMemPool();
    if (!pool) return;
    StNBDLMData adsl{.devId = record.uDevID,
                     .type = EnNBFileType::Adsl,
                     .start = record.varMonitorTime - std::chrono::hours(1),
                     .end = record.varMonitorTime};
    combinSameTypeReport({{convertResourceDataForKZTask(record, *pool)}}, {std::move(adsl)}, pool,
                         [this](StNBDLMData file) { m_writer.addMsgToQueue(std::move(file)); });
}

} // namespace kz
