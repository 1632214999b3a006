#include "data_store/queries/data_file_reader.h"
#include "common/result_codes.h"
#include "data_store/file_utility.h"
#include "data_store/resources/lookups.h"
#include "data_store/store/data_folders.h"
#include "tracelog/tracelog.h"
#include <algorithm>
#include <cstdio>
#include <ctime>
#include <fcntl.h>
#include <spawn.h>
#include <sstream>
#include <sys/wait.h>
#include <unistd.h>

namespace {

using Columns = std::vector<structIndiFormulaInfo>;

refl::CDateTime parseTime(const std::string& text, const char* format) { // null: the format doesn't match
    std::tm fields{};
    fields.tm_isdst = -1;
    const char* const end = ::strptime(text.c_str(), format, &fields);
    return end && *end == '\0' ? refl::CDateTime(fields, false) : refl::CDateTime::Null();
}

// ---- finding the files that may contain the data

bool isTimeFolderInRange(const refl::CDateTime& begin, const refl::CDateTime& end, int granularity,
                         const std::string& date, const std::string& time) {
    const refl::CDateTime folder = parseTime(date + time, "%Y%m%d%H%M");
    const int minute = folder.As_tm().tm_min;
    return folder.isValid() && begin <= folder && folder <= end &&
           (minute == 0 || (granularity > 0 && minute % granularity == 0));
}

std::list<std::string> getTimeFolders(const refl::CDateTime& begin, const refl::CDateTime& end, u32 indiGroupId,
                                      int granularity) {
    const std::string root = dataFolder(indiGroupId, u32(granularity)) + "/";
    LogProcess::Info("strFilePath" + root);
    const std::string firstDay = begin.AsString("%Y%m%d"), lastDay = end.AsString("%Y%m%d");
    std::list<std::string> dates, folders;
    CFileUtility::getFilesFolders(root, dates, true);
    dates.sort();
    for (const std::string& date : dates) {
        if (date < firstDay || date > lastDay) continue;
        std::list<std::string> times;
        CFileUtility::getFilesFolders(root + date, times, true);
        times.sort();
        for (const std::string& time : times)
            if (isTimeFolderInRange(begin, end, granularity, date, time)) folders.push_back(root + date + "/" + time);
    }
    return folders;
}

// Without maxima and minima, because these are not values of the period.
std::map<u32, std::list<std::string>> getDataFilesByDevice(const std::list<std::string>& folders, int granularity) {
    std::map<u32, std::list<std::string>> files;
    for (const std::string& folder : folders) {
        std::list<std::string> names;
        CFileUtility::getFilesFolders(folder, names, false);
        names.sort();
        for (const std::string& name : names) {
            u32 devId = 0;
            int period = 0;
            if (std::sscanf(name.c_str(), "PM_IG%*u_%u_%d_", &devId, &period) == 2 && period == granularity &&
                name.ends_with(".csv") && !name.ends_with("_MAX.csv") && !name.ends_with("_MIN.csv"))
                files[devId].push_back(folder + "/" + name);
        }
    }
    return files;
}

// ---- reading a file with the analysis script

// Runs a program: the first argument is its name. Its output is added to `output`. True: it succeeded.
bool callPerlScript(std::vector<std::string> arguments, std::string& output) {
    std::vector<char*> texts;
    for (std::string& argument : arguments) texts.push_back(argument.data());
    texts.push_back(nullptr);
    int pipe[2];
    if (::pipe2(pipe, O_CLOEXEC) != 0) return false;
    posix_spawn_file_actions_t actions;
    ::posix_spawn_file_actions_init(&actions);
    ::posix_spawn_file_actions_adddup2(&actions, pipe[1], STDOUT_FILENO);
    pid_t process = -1;
    const bool isStarted = ::posix_spawnp(&process, texts[0], &actions, nullptr, texts.data(), environ) == 0;
    ::posix_spawn_file_actions_destroy(&actions);
    ::close(pipe[1]);
    if (!isStarted)
        LogProcess::Warn(
            "PERL Script Execution Failed.May be Perl is not installed or Path is too long to get Perl bin");
    char part[65536];
    for (ssize_t size; (size = ::read(pipe[0], part, sizeof part)) != 0;)
        if (size > 0)
            output.append(part, std::size_t(size));
        else if (errno != EINTR)
            break;
    ::close(pipe[0]);
    int status = -1;
    while (isStarted && ::waitpid(process, &status, 0) < 0 && errno == EINTR) {
    }
    return status == 0;
}

bool readDataFromFile(const std::string& file, const std::list<std::string>& resIds, int granularity,
                      std::string& output) {
    std::vector<std::string> arguments = {"python", pmsFolder() + "share/analy_file.pyc", file,
                                          std::to_string(granularity)};
    arguments.insert(arguments.end(), resIds.begin(), resIds.end());
    for (const std::string& argument : arguments)
        if (argument.find_first_of("&|;$><!`\"\n") != std::string::npos) {
            LogProcess::Error(u32(-1), argument + " has forbidden words. Skip it.");
            return false;
        }
    if (callPerlScript(std::move(arguments), output)) return true;
    LogProcess::Warn("CFlatFileDataMgrInterFace::readDataFromFile Failed during execution of callPerlScript: " + file);
    return false;
}

// Fields end at commas and blanks outside quotes; a doubled quote inside them is a single one.
std::vector<std::string> splitLine(const std::string& line) {
    std::vector<std::string> fields(1);
    bool inQuotes = false;
    for (std::size_t i = 0; i < line.size(); ++i) {
        const char c = line[i];
        if (c == '"' && inQuotes && line[i + 1] == '"')
            fields.back() += line[++i];
        else if (c == '"')
            inQuotes = !inQuotes;
        else if ((c == ',' || c == ' ') && !inQuotes)
            fields.emplace_back();
        else
            fields.back() += c;
    }
    return fields;
}

// The first line contains the names of the fields. Six fields, which include the resource, date and time, come before
// the values.
void readDataLines(const std::string& output, const Columns& columns, PMRows& rows) {
    constexpr std::size_t FIRST_VALUE = 6;
    std::istringstream lines(output);
    std::string line;
    std::getline(lines, line);
    const std::vector<std::string> names = splitLine(line);
    std::vector<std::size_t> places;
    for (const structIndiFormulaInfo& column : columns)
        places.push_back(std::size_t(std::ranges::find(names, std::to_string(column.indicatorId)) - names.begin()));
    while (std::getline(lines, line)) {
        std::vector<std::string> fields = splitLine(line);
        if (fields.size() < FIRST_VALUE) continue;
        structPMDataReport row;
        row.collectTime = parseTime(fields[4] + " " + fields[5], "%Y-%m-%d %H:%M");
        if (!row.collectTime.isValid()) continue;
        row.resId = std::move(fields[2]);
        row.resName = std::move(fields[3]);
        for (const std::size_t place : places)
            row.valueList.push_back(place < fields.size() && fields[place] != "null" ? fields[place] : "");
        rows.push_back(std::move(row));
    }
}

PMRows getPMDataforIndiGroup(const std::list<std::string>& resIds, const refl::CDateTime& begin,
                             const refl::CDateTime& end, u32 indiGroupId, int granularity, const Columns& columns) {
    PMRows rows, aggregated;
    std::map<u32, std::list<std::string>> byDevice;
    if (CDBUtility::getDeviceIdsandResourceIdMap(resIds, byDevice) != rc::Ok) {
        LogProcess::Info("Get device ids and resource id map failed");
        return rows;
    }
    auto files = getDataFilesByDevice(getTimeFolders(begin, end, indiGroupId, granularity), granularity);
    constexpr std::size_t COMMAND_LINE = 1 << 20; // half of the system's limit
    for (auto& [devId, ownResIds] : byDevice)
        while (!ownResIds.empty()) {
            std::list<std::string> part;
            for (std::size_t size = 0; size < COMMAND_LINE && !ownResIds.empty();
                 size += part.back().size() + sizeof(char*))
                part.splice(part.end(), ownResIds, ownResIds.begin());
            for (const std::string& file : files[devId])
                if (std::string output; readDataFromFile(file, part, granularity, output))
                    readDataLines(output, columns, file.ends_with("_A.csv") ? aggregated : rows);
        }
    CDBCollectionTableInterface::join(rows, std::move(aggregated), 0, columns.size()); // fills in missing values
    return rows;
}

// ---- conditions

bool checkIndicatorCondition(const std::string& text, const structIndiFormulaInfo& condition) {
    const double threshold = refl::CValue(condition.thresholdText).as<double>();
    return CDBCollectionTableInterface::holds(refl::CValue(text).as<double>(), condition.compareOp, threshold);
}

// If a row doesn't meet the conditions, it is kept without its values.
void blankOthers(PMRows& rows, const Columns& conditions) {
    for (structPMDataReport& row : rows) {
        bool passes = true;
        for (std::size_t i = 0; i < conditions.size(); ++i) {
            const std::string& value = row.valueList[i];
            passes = value.empty() || (passes && checkIndicatorCondition(value, conditions[i]));
        }
        if (!passes) row.valueList.assign(conditions.size(), "");
    }
}

} // namespace

u32 CFlatFileDataMgrInterFace::getPMData(const std::list<std::string>& resIds, refl::CDateTime begin,
                                         refl::CDateTime end, int granularity, EnumLogicType logicType,
                                         const std::list<structIndiFormulaInfo>& formulas, PMRows& out) {
    std::list<u32> indicators, groups;
    for (const structIndiFormulaInfo& formula : formulas) indicators.push_back(formula.indicatorId);
    std::map<u32, std::list<u32>> byGroup;
    dao::CSqlSession session;
    if (const u32 code = CDBCollectionTableInterface::getIndiGroupAndIndiMap(indicators, byGroup, session, groups);
        code != rc::Ok) {
        LogProcess::Warn("CDBCollectionTableInterface::getPMData get the map of IndicatorGroup and IndicatorID failed");
        return code;
    }
    std::size_t width = 0;
    for (const auto& [group, members] : byGroup) width += members.size();
    Columns columns; // sorted by group
    PMRows rows;
    for (const u32 group : groups) {
        Columns own;
        for (const u32 indicator : byGroup[group])
            own.push_back(*std::ranges::find(formulas, indicator, &structIndiFormulaInfo::indicatorId));
        CDBCollectionTableInterface::join(rows, getPMDataforIndiGroup(resIds, begin, end, group, granularity, own),
                                          columns.size(), width);
        columns.insert(columns.end(), own.begin(), own.end());
    }
    if (logicType == EnumLogicType::And) blankOthers(rows, columns);
    out.splice(out.end(), rows);
    return rc::Ok;
}
