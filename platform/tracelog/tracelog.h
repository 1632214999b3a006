#pragma once

#include "zarvo_sdk/export.h"

#include <atomic>
#include <source_location>
#include <string>
#include <string_view>

// Where a line was written; cheap to make and to copy.
class ZARVO_API LocationInfo {
public:
    LocationInfo(std::source_location place)
        : LocationInfo(place.file_name(), place.function_name(), static_cast<int>(place.line())) {}
    LocationInfo(const char* file, const char* method, int line)
        : m_file(file),
          m_method(method),
          m_line(line) {}               // texts that live for ever
    std::string getClassName() const;   // "CFoo"; outside classes the file's name without extension
    std::string getMethodName() const;  // "bar"
    std::string getFileAndLine() const; // "foo.cpp:29"

private:
    const char* m_file;
    const char* m_method; // a name, or a whole signature as the compiler gives it
    int m_line;
};

// The log of the process, shared by all its libraries. A text is written as it is, never taken as a format; further
// lines of it begin with a tab, so that no text can pass for another entry. Until Init, lines go to standard error.
class ZARVO_API LogProcess {
public:
    // log/<program>.<instance>.log below the server root. For the host's main, never for a plug-in.
    static void Init(const char* argv0, int instance = 0);
    static void Destroy(); // writes out what is pending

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
    // To a file of its own, log/<category>.log, which all processes of the installation share; whatever the level is.
    static void ForceLog(int level, const char* category, std::string_view text);

private:
    friend class LogCapture;
    static bool isEnabled(int level) { return level >= s_level.load(std::memory_order_relaxed); }
    static void write(int level, unsigned code, std::string_view text, const LocationInfo&);

    static std::atomic<int> s_level;
};

// Entry and exit of a scope, at trace level; nothing when that is off.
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
