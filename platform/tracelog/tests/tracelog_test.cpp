/*
 * Tests how log lines get their class and method names, how the level filters them, and how files
 * are written and rotated. LogCapture is checked within this process. The real log runs in a
 * forked child, whose files the parent reads after it has ended. The last test lets several
 * threads append to one small shared file and then counts lines and files.
 */
#include "tracelog/log_capture.h"
#include "tracelog/operation_log.h"
#include "tracelog/shared_file.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/testing/test_root.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;
using namespace ::testing;

namespace {

std::string contents(const fs::path& file) {
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    return text.str();
}

std::vector<std::string> linesOf(const fs::path& file) {
    std::ifstream in(file);
    std::vector<std::string> lines;
    for (std::string line; std::getline(in, line);) lines.push_back(line);
    return lines;
}

// Supplies a location inside a lambda in a member of a class template; the expected method is
// place, not the lambda.
template <class T> struct Caller {
    std::function<LocationInfo(int)> place(std::pair<T, int>) const {
        return [](int) { return LocationInfo(std::source_location::current()); };
    }
};
// The function pointer puts more parentheses into the signature, but the name ends at the first
// one. The location is taken in here and then converted to LocationInfo.
LocationInfo freeFunction(int (*)(int)) { return std::source_location::current(); }

TEST(LocationInfo, NamesOfClassAndMethod) {
    // The second case has blanks and parentheses inside the angle brackets of its return type,
    // which must not end the name. Without a class, the file name without its extension takes its
    // place, so main in foo.cpp gives foo.
    const struct {
        LocationInfo place;
        const char *className, *method;
    } cases[] = {
        {{"/src/foo.cpp", "int CFoo::bar(int) const", 29}, "CFoo", "bar"},
        {{"/src/foo.cpp", "std::map<int, void (*)()> ns::CFoo<a::B>::bar(int) [with T = x::Y]", 29},
         "CFoo<a::B>",
         "bar"},
        {{"/src/foo.cpp", "CFoo::~CFoo()", 29}, "CFoo", "~CFoo"},
        {{"foo.cpp", "main", 29}, "foo", "main"},
        {Caller<int>().place({})(1), "Caller<int>", "place"},
        {freeFunction(nullptr), "tracelog_test", "freeFunction"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.place.getClassName(), c.className);
        EXPECT_EQ(c.place.getMethodName(), c.method);
    }
    EXPECT_EQ(cases[0].place.getFileAndLine(), "foo.cpp:29");
}

TEST(LogCapture, RecordsItsLevelAndAbove) {
    EXPECT_FALSE(LogProcess::isDebugEnabled());
    {
        LogCapture log;
        EXPECT_FALSE(LogProcess::isTraceEnabled());
        LogProcess::Trace("too low");
        // Placeholders in a text must come out unchanged, because it is not a format string.
        LogProcess::Debug("100 %s {} {0}");
        LogProcess::Error(0x39000003, "first\nsecond");
        LogProcess::ForceLog(3, "SNMP_Device", "sent");
        const auto lines = log.lines();
        // Debug, error and the forced line; trace is below the default level 2.
        ASSERT_EQ(lines.size(), 3u);
        EXPECT_EQ(lines[0].level, 2);
        EXPECT_EQ(lines[0].text, "100 %s {} {0}");
        EXPECT_EQ(lines[0].method, "TestBody");
        EXPECT_EQ(lines[1].code, 0x39000003u);
        EXPECT_TRUE(log.has("second"));
        EXPECT_EQ(lines[2].className, "SNMP_Device");
    }
    EXPECT_FALSE(LogProcess::isDebugEnabled());
}

// A process can only open its log once, so this needs another process.
TEST(LogProcess, WritesLogFiles) {
    const TestRoot root;
    const pid_t host = fork();
    // The child leaves with _exit, so it runs neither the destructor of root, whose folder the
    // parent still reads, nor the remaining tests. Code 1 means that stderr could not be
    // redirected, 2 that the operation log was not written.
    if (host == 0) {
        fs::create_directory(root / "etc");
        std::ofstream(root / "etc/platform.json") << R"({"log": {"level": "debug", "megabytes": 1, "files": 9}})";
        if (!freopen((root / "stderr").c_str(), "w", stderr)) _exit(1);
        // Logged before Init, so it must appear on stderr; the debug line after Init must not.
        LogProcess::Warn("before");
        LogProcess::Init("/opt/bin/collector", 7);
        LogProcess::Trace("too low");
        // Contains a byte that is not valid UTF-8 and a line break. The parent expects the byte
        // unchanged and a tab after the break, which marks the rest as a continuation.
        LogProcess::Debug("100 %s {} \xff\nforged text");
        {
            // The threads are joined at the end of this block, so all lines are logged before
            // Destroy.
            std::vector<std::jthread> threads;
            for (int thread = 0; thread < 8; ++thread)
                threads.emplace_back([=] {
                    for (int i = 0; i < 2000; ++i)
                        LogProcess::Info("line " + std::to_string(thread * 2000 + i) + std::string(100, '.'));
                });
        }
        ZarvoLogInfo entry{.UserID = 4294967295, .OperateObject = "NE \"1\"", .OTID = 5};
        const int written = FrameUtil::WriteOperationLog(entry);
        LogProcess::Destroy();
        _exit(written == 1 ? 0 : 2);
    }
    int status = -1;
    ASSERT_EQ(waitpid(host, &status, 0), host);
    ASSERT_EQ(status, 0) << contents(root / "stderr");
    EXPECT_THAT(contents(root / "stderr"), AllOf(HasSubstr("before"), Not(HasSubstr("100 %s"))));
    EXPECT_THAT(contents(root / "log/operation.log"),
                AllOf(HasSubstr(R"("OperateObject":"NE \"1\"")"), HasSubstr(R"("UserID":4294967295)")));

    std::vector<bool> seen(16000);
    std::string all;
    int files = 0;
    for (const auto& file : fs::directory_iterator(root / "log")) {
        // Skips operation.log, which is in the same folder.
        if (!file.path().filename().string().starts_with("collector.7.")) continue;
        ++files;
        all += contents(file);
        for (const std::string& line : linesOf(file))
            if (const auto at = line.find("line "); at != std::string::npos)
                seen.at(std::stoi(line.substr(at + 5))) = true;
    }
    // The texts alone exceed 1.7 million bytes, too much for one file of a megabyte.
    EXPECT_GT(files, 2);
    EXPECT_THAT(seen, Each(true));
    EXPECT_NE(all.find("100 %s {} \xff\n\tforged text\n"), std::string::npos);
}

TEST(SharedFile, RotatesWithoutLosingLines) {
    const TestRoot folder;
    std::vector<std::jthread> writers;
    for (int writer = 0; writer < 4; ++writer)
        writers.emplace_back([&] {
            // Each call opens the file itself, so the file lock keeps these threads apart just as
            // it does processes.
            for (int i = 0; i < 500; ++i)
                EXPECT_TRUE(appendToSharedFile(folder / "operation.log", std::string(99, 'x') + '\n', 20000, 20));
        });
    // Joins the writers before anything is counted.
    writers.clear();
    std::size_t lines = 0, files = 0;
    for (const auto& file : fs::directory_iterator(folder.path)) {
        lines += linesOf(file).size();
        ++files;
    }
    EXPECT_EQ(lines, 2000u);
    // 2000 lines of 100 bytes are 200000 bytes. A file is renamed once it has reached 20000, that
    // is after 200 lines, which makes 10 files; up to 20 old ones are kept, so none is lost.
    EXPECT_EQ(files, 10u);
    // /dev/null is not a folder, so the file can't be opened.
    EXPECT_FALSE(appendToSharedFile("/dev/null/x", "x", 1, 1));
}

} // namespace
