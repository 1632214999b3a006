/*
 * Writes the process log through spdlog, appends forced lines to a file per category, and can
 * record lines in memory for a LogCapture. One State behind a mutex holds the logger, the written
 * level and the capture. The header's inline checks read only s_level, the lower of the written
 * level and the capture's, so write() compares both again under the lock. Init replaces the first
 * logger, on standard error, if a rotating file can be opened.
 */
#include "tracelog/tracelog.h"

#include "tracelog/log_capture.h"
#include "tracelog/shared_file.h"
#include "typereflect/DateTime.h"
#include "zarvo_sdk/node.h"
#include "zarvo_sdk/server_paths.h"

#include <spdlog/sinks/rotating_file_sink.h>
#include <spdlog/sinks/stdout_sinks.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <cassert>
#include <filesystem>
#include <mutex>
#include <optional>

namespace {

constexpr const char* kLevels[] = {"trace", "debug", "info", "warn", "error", "fatal"}; // numbered from 1
constexpr int kDefaultLevel = 3;

// Lets all levels through, because the level is decided before the logger is reached. Lines below
// warn stay buffered until the next flush.
std::shared_ptr<spdlog::logger> makeLogger(spdlog::sink_ptr sink) {
    auto logger = std::make_shared<spdlog::logger>("pm", std::move(sink));
    logger->set_pattern("%Y-%m-%d %H:%M:%S.%e %l [%t] %v");
    logger->set_level(spdlog::level::trace);
    logger->flush_on(spdlog::level::warn);
    return logger;
}

struct Files {
    std::filesystem::path directory;
    std::size_t size;
    int kept;
};

struct Capture {
    int level;
    std::vector<LogLine> lines;
};

struct State {
    std::mutex mutex;
    int level = kDefaultLevel; // of the lines that are written; a capture may record more
    std::shared_ptr<spdlog::logger> logger = makeLogger(std::make_shared<spdlog::sinks::stderr_sink_mt>());
    std::optional<Files> files; // none before Init
    std::optional<Capture> capture;
};

State& state() {
    static State& state = *new State; // never destroyed: destructors of static objects log too
    return state;
}

// Begins the additional lines of a text with a tab.
std::string indented(std::string_view text) {
    std::string out;
    out.reserve(text.size());
    for (const char c : text) {
        out += c;
        if (c == '\n') out += '\t';
    }
    return out;
}

// A missing, non-integer or too small value yields `otherwise`: "files": 0 with a least value of 1
// becomes 10.
int settingOr(const Json::Value& settings, const char* name, int otherwise, int least) {
    const Json::Value& value = settings[name];
    return value.isInt() && value.asInt() >= least ? value.asInt() : otherwise;
}

} // namespace

std::atomic<int> LogProcess::s_level = kDefaultLevel;

void LogProcess::Init(const char* argv0, int instance) {
    const Json::Value& all = ns_zarvosdk_wrap::NodeSettings();
    const Json::Value& settings = all["log"].isObject() ? all["log"] : Json::Value::nullSingleton();
    const Json::Value& name = settings["level"];
    const auto level = std::ranges::find(kLevels, name.isString() ? name.asString() : "");
    const std::size_t size = std::size_t(settingOr(settings, "megabytes", 50, 1)) << 20;
    const int files = settingOr(settings, "files", 10, 1);

    std::string directory;
    std::string problem;
    std::shared_ptr<spdlog::logger> logger;
    if (ns_zarvosdk_wrap::GrxGetRootPath(directory)) {
        directory += "log/";
        const std::string program = std::filesystem::path(argv0).filename();
        try {
            logger = makeLogger(std::make_shared<spdlog::sinks::rotating_file_sink_mt>(
                directory + program + '.' + std::to_string(instance) + ".log", size, files));
            // register_logger throws if the name is taken, as after an earlier Init. Registration
            // is what makes flush_every reach this logger.
            spdlog::drop(logger->name());
            spdlog::register_logger(logger);
            spdlog::flush_every(std::chrono::seconds(1));
        } catch (const spdlog::spdlog_ex& e) {
            problem = e.what();
        }
    } else
        problem = "no server root";

    State& s = state();
    {
        std::lock_guard lock(s.mutex);
        // "warn" has index 3 and becomes 4; a name that was not found gives the default.
        s.level = level == std::end(kLevels) ? kDefaultLevel : static_cast<int>(level - kLevels) + 1;
        // A running capture must keep receiving its lines, so the lower of both levels counts.
        s_level = s.capture ? std::min(s.level, s.capture->level) : s.level;
        if (logger) {
            s.logger = logger;
            s.files = Files{directory, size, files};
        }
    }
    // Called after the lock is released, because write() locks the same mutex, which is not
    // recursive.
    if (!logger) Warn("The log goes to standard error: " + problem);
}

void LogProcess::Destroy() {
    State& s = state();
    std::lock_guard lock(s.mutex);
    s.logger->flush();
}

void LogProcess::write(int level, unsigned code, std::string_view text, const LocationInfo& place) {
    const std::string className = place.getClassName(), method = place.getMethodName();
    State& s = state();
    std::shared_ptr<spdlog::logger> logger;
    {
        std::lock_guard lock(s.mutex);
        if (s.capture && level >= s.capture->level)
            s.capture->lines.push_back({level, code, std::string(text), className, method});
        // With a written level of 4 and a capture at 2, a line of level 3 passes the header's
        // check and is recorded, but ends here.
        if (level < s.level) return;
        // The copy keeps the logger alive if Init replaces it while this line is written outside
        // the lock.
        logger = s.logger;
    }
    const std::string line = fmt::format("{}::{} {} {}{}", className, method, place.getFileAndLine(),
                                         code ? fmt::format("({:#x}) ", code) : "", indented(text));
    // spdlog counts from 0 for trace, so 5 becomes 4, its error level.
    logger->log({}, static_cast<spdlog::level::level_enum>(level - 1), std::string_view(line));
}

bool LogProcess::ForceLog(int level, const char* category, std::string_view text) {
    State& s = state();
    std::optional<Files> files;
    {
        std::lock_guard lock(s.mutex);
        // Recorded whatever its level, unlike in write(). The category takes the place of the
        // class name.
        if (s.capture) s.capture->lines.push_back({level, 0, std::string(text), category, ""});
        files = s.files;
        if (!files) {
            s.logger->log({}, spdlog::level::info, std::string_view(category + (' ' + indented(text))));
            return true;
        }
    }
    const refl::CDateTime now;
    // A level outside 1 to 6 takes the nearest name: 0 is "trace", 9 is "fatal".
    const std::string line = fmt::format("{}.{:03} {} {}\n", now.AsString("%F %T"), now.msecs() % 1000,
                                         kLevels[std::clamp(level, 1, 6) - 1], indented(text));
    return appendToSharedFile(files->directory / (std::string(category) + ".log"), line, files->size, files->kept);
}

// State has one slot, so a capture may only start after the previous one is destroyed. Lowering
// s_level lets lines pass the header's checks that the log itself doesn't want.
LogCapture::LogCapture(int level) {
    State& s = state();
    std::lock_guard lock(s.mutex);
    assert(!s.capture);
    s.capture.emplace(level);
    LogProcess::s_level = std::min(s.level, level);
}

LogCapture::~LogCapture() {
    State& s = state();
    std::lock_guard lock(s.mutex);
    s.capture.reset();
    // Taken from s.level and not from a remembered value, because Init may have changed it during
    // the capture.
    LogProcess::s_level = s.level;
}

std::vector<LogLine> LogCapture::lines() const {
    State& s = state();
    std::lock_guard lock(s.mutex);
    // Copied under the lock, since other threads may append to the original at any moment.
    return s.capture->lines;
}

bool LogCapture::has(std::string_view partOfText) const {
    return std::ranges::any_of(lines(),
                               [&](const LogLine& line) { return line.text.find(partOfText) != std::string::npos; });
}
