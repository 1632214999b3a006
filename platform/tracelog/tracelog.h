#pragma once

#include "zarvo_sdk/export.h"

#include <atomic>
#include <source_location>
#include <string>
#include <string_view>

// The place in the code that wrote a line; cheap to create and copy.
class ZARVO_API LocationInfo {
public:
    LocationInfo(std::source_location place)
        : LocationInfo(place.file_name(), place.function_name(), static_cast<int>(place.line())) {}
    LocationInfo(const char* file, const char* method, int line)
        : m_file(file),
          m_method(method),
          m_line(line) {}               // these texts are never freed
    std::string getClassName() const;   // "CFoo"; outside of classes, the file's name without its extension
    std::string getMethodName() const;  // "bar"
    std::string getFileAndLine() const; // "foo.cpp:29"

private:
    const char* m_file;
    const char* m_method; // a name, or a complete signature from the compiler
    int m_line;
};

// The log of the process, shared by all its libraries. Texts are written unchanged and never used as a format.
// Additional lines of a text begin with a tab, so that a text can't fake another entry. Before Init, lines go to
// standard error.
class ZARVO_API LogProcess {
public:
    // Opens log/<program>.<instance>.log below the server root. Only for the host's main, not for plug-ins.
    static void Init(const char* argv0, int instance = 0);
    static void Destroy(); // writes pending lines

    static bool isTraceEnabled() { return isEnabled(1); }
    static bool isDebugEnabled() { return isEnabled(2); }
    static bool isInfoEnabled() { return isEnabled(3); }
    static bool isWarnEnabled() { return isEnabled(4); }
    static bool isErrorEnabled() { return isEnabled(5); }
    static bool isFatalEnabled() { return isEnabled(6); }

    static void Trace(std::string_view text, const LocationInfo& place = std::source_location::current()) {
        if (isEnabled(1)) write(1, 0, text, place);
    }
    static void Debug(std::string_view text, const LocationInfo& place = std::source_location::current()) {
        if (isEnabled(2)) write(2, 0, text, place);
    }
    static void Info(std::string_view text, const LocationInfo& place = std::source_location::current()) {
        if (isEnabled(3)) write(3, 0, text, place);
    }
    static void Warn(std::string_view text, const LocationInfo& place = std::source_location::current()) {
        if (isEnabled(4)) write(4, 0, text, place);
    }
    static void Error(unsigned code, std::string_view text,
                      const LocationInfo& place = std::source_location::current()) {
        if (isEnabled(5)) write(5, code, text, place);
    }
    // Writes to a separate file, log/<category>.log, which all processes of the installation share. The log level is
    // ignored. False: not written.
    static bool ForceLog(int level, const char* category, std::string_view text);

private:
    friend class LogCapture;
    static bool isEnabled(int level) { return level >= s_level.load(std::memory_order_relaxed); }
    static void write(int level, unsigned code, std::string_view text, const LocationInfo&);

    static std::atomic<int> s_level;
};

// Logs entry and exit of a scope at trace level, if that is enabled.
class ZARVO_API _TraceFunction {
public:
    explicit _TraceFunction(const LocationInfo& place = std::source_location::current()) : m_place(place) {
        LogProcess::Trace("enter", m_place);
    }
    ~_TraceFunction() { LogProcess::Trace("leave", m_place); }
    _TraceFunction(const _TraceFunction&) = delete;
    _TraceFunction& operator=(const _TraceFunction&) = delete;

private:
    LocationInfo m_place;
};
