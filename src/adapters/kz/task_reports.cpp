/*
 * Regroups a collection report into one northbound file for each kind and queues the files for the
 * writer. write() edits a private copy of the report, convertResourceDataForKZTask() makes rows
 * whose texts point into that copy, and combinSameTypeReport() merges the rows of a kind. The copy
 * travels with each merged file as `memory`, which keeps those texts alive until the writer is
 * done with it.
 */
#include "adapters/kz/task_reports.h"

#include "pm_common/failure.h"
#include "pm_common/settings.h"

#include <algorithm>

namespace kz {

using namespace bulk_file;

namespace {

// Adds the rows of these tasks to the file, and sets its device and period.
void findSameResourceAndMerge(const std::vector<const ObjectReports*>& objects, StNBDLMData& file) {
    // The first report decides the device, type, granularity and period of the whole file, so the
    // others should agree with it. Neither list may be empty, which combinSameTypeReport()
    // ensures.
    const CKZBulkTaskReport& first = objects.front()->front();
    const bool isOfDevice = CPMSCommonFunctions::getKwtsConfigIntValueFromDB(
                                "PM_COLLECT_CORE", "PMS_NB_DATE_TIME_USING_DEVICE_TIME_OR_NMS_TIME", 0) != 0;
    file.devId = first.devId;
    file.granularity = first.granularity;
    file.type = getNBFileTypeByIndicatorGrpId(first.indicatorGrpId);
    file.end = first.time;
    // If the setting is 0, a file covers at least an hour: 15-minute data that ends at 14:00
    // starts at 13:00 and has 4 periods. Otherwise it starts at 13:45 and has 1.
    const int minutes = isOfDevice ? first.granularity : std::max(first.granularity, 60);
    file.start = first.time - std::chrono::minutes(minutes);
    // A granularity of 0 gives no periods instead of a division by zero.
    const std::size_t periods = first.granularity > 0 ? static_cast<std::size_t>(minutes / first.granularity) : 0;
    for (const ObjectReports* reports : objects)
        for (const CKZBulkTaskReport& report : *reports) {
            // These are the last periods.
            auto& values = file.objects[report.object].emplace_back(report.values).periods;
            // The gap is filled at the front: one value in a file of 4 periods becomes three empty
            // ones and then the value.
            if (values.size() < periods) values.insert(values.begin(), periods - values.size(), std::nullopt);
        }
}

} // namespace

// Rows from reports take precedence over an entry in `files` of the same kind, which is only used
// if there are none.
void combinSameTypeReport(const std::vector<ObjectReports>& reports, std::vector<StNBDLMData> files,
                          const std::shared_ptr<const void>& memory, const std::function<void(StNBDLMData)>& write) {
    using enum EnNBFileType;
    // The pointers refer to `reports`, which outlives this map.
    std::map<EnNBFileType, std::vector<const ObjectReports*>> kinds;
    const auto kindOf = [](EnNBFileType type) { return type == Adsl ? Dsl : type; }; // they share a file
    for (const ObjectReports& object : reports) {
        if (object.empty()) continue;
        const EnNBFileType type = getNBFileTypeByIndicatorGrpId(object.front().indicatorGrpId);
        // Nothing has been written at this point, so a group of unknown type ends the call before
        // any file is passed on.
        if (type == None)
            return LogProcess::Warn("get nbfiletype for " + std::to_string(object.front().indicatorGrpId) + " error!");
        kinds[kindOf(type)].push_back(&object);
    }
    // Adsl isn't listed because kindOf() has already counted it as Dsl.
    for (const EnNBFileType kind : {Dsl, Segment, Eth}) {
        StNBDLMData file;
        if (const auto objects = kinds.find(kind); objects != kinds.end()) {
            findSameResourceAndMerge(objects->second, file);
            file.memory = memory;
        } else {
            // The given file is compared by kindOf() too, so an Adsl entry is found under Dsl. It
            // keeps its own type and period.
            const auto given = std::ranges::find(files, kind, [&](const StNBDLMData& f) { return kindOf(f.type); });
            if (given == files.end()) continue;
            file = std::move(*given);
        }
        write(std::move(file));
    }
}

// The result refers to the report's texts.
static std::vector<ObjectReports> convertResourceDataForKZTask(const StCollectionReport& report) {
    std::vector<ObjectReports> objects;
    // Reused for all resources: the names stay, and only the row is replaced before each copy.
    StAllTaskReport values;
    for (const StReportIndicator& indicator : report.lstIndicator) values.meNames.push_back(indicator.strIndiName);
    for (const StReportResource& resource : report.lstResource) {
        StBulkIndiValues row{.moId = resource.strResID};
        // A backtick stands for a missing value. Rows are then brought to the number of names:
        // with three indicators, "4" and a missing value become "4", "`", "`".
        for (const auto& value : resource.lstValue) row.values.push_back(value ? std::string_view(*value) : "`");
        row.values.resize(values.meNames.size(), "`");
        values.periods = {std::move(row)};
        // The object's number is its position in the list, so two resources are never merged into
        // one object, even if their ids are equal.
        objects.push_back({{.devId = report.uDevID,
                            .indicatorGrpId = report.uIndiGroupID,
                            .granularity = static_cast<int>(report.uGranularity),
                            .time = report.varMonitorTime,
                            .object = {static_cast<int>(objects.size()), 0},
                            .values = values}});
    }
    return objects;
}

void CKZBulkUtilAdapter::write(const StCollectionReport& report) {
    // All changes to the copy must come before the conversion, because the rows point to its
    // strings.
    const auto kept = std::make_shared<StCollectionReport>(report);
    for (StReportIndicator& indicator : kept->lstIndicator)
        indicator.strIndiName = std::to_string(indicator.ulIndicatorID); // the format files use the id as the name
    // The id NE=12,PORT=1 is put in quotes because it contains a comma.
    for (StReportResource& resource : kept->lstResource)
        if (resource.strResID.find(',') != std::string::npos) resource.strResID = '"' + resource.strResID + '"';
    const refl::CDateTime end = report.varMonitorTime;
    // Without Dsl or Adsl rows in the report, this entry is written instead: a report for 14:00
    // gives an Adsl file from 13:00 to 14:00.
    StNBDLMData adsl{
        .devId = report.uDevID, .type = EnNBFileType::Adsl, .start = end - std::chrono::hours(1), .end = end};
    combinSameTypeReport(convertResourceDataForKZTask(*kept), {std::move(adsl)}, kept,
                         [this](StNBDLMData file) { m_writer.addMsgToQueue(std::move(file)); });
}

} // namespace kz
