// Tests on a real full disk: a file system of 1 MB that only a child process has mounted.
#include "common/result_codes.h"
#include "data_set.h"
#include "nbi_export/common_writer.h"
#include "nbi_export/dlm_writer.h"
#include "nbi_export/provisio_writer.h"

#include <gmock/gmock.h>

namespace fs = std::filesystem;
using namespace nbi_export;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

const char* disk() { return std::getenv("PM_SMALL_DISK"); }

struct SmallDisk : testing::Test {
    SmallDisk() {
        if (!disk()) return;
        setenv("VYK_ROOT", disk(), 1);
        setenv("_APP_SHARE_DIR", disk(), 1);
    }
    // Runs the test in the child process. Returns true there.
    bool isOnSmallDisk() const {
        if (disk()) return true;
        const std::string directory = installation.root / "disk", self = fs::read_symlink("/proc/self/exe");
        const auto* test = testing::UnitTest::GetInstance()->current_test_info();
        fs::create_directory(directory);
        const std::string command = "mount -t tmpfs -o size=1m none " + directory + " && PM_SMALL_DISK=" + directory +
                                    " " + self + " --gtest_filter=" + test->test_suite_name() + "." + test->name();
        EXPECT_EQ(std::system(("unshare -rm sh -c '" + command + "'").c_str()), 0);
        return false;
    }
    // Fills the disk except for this many bytes.
    void fill(std::size_t left) const {
        fs::remove(filler);
        write(filler, std::string(fs::space(disk()).available - left, 'x'));
    }

    const NbiInstallation installation;
    const fs::path filler = disk() ? fs::path(disk()) / "filler" : "";
};

const std::string kRows(50'000, 'r');

} // namespace

TEST_F(SmallDisk, ListsOnlyCompleteFiles) {
    if (!isOnSmallDisk()) return;
    const fs::path day = fs::path(disk()) / "pms/data/12/15/20240301";
    const CNBIConfigData config;
    CPMSCommonFileWriter_R writer(1ms);
    fill(400'000);
    std::atomic<int> done = 0;
    std::vector<std::thread> threads;
    for (int device = 0; device < 20; ++device)
        threads.emplace_back([&, device] {
            CNBIDataHandle data = dataSet(device);
            writer.createFolderHandle(config, data, 1);
            NBIFilePtr file = writer.createHandle(config, data, 1);
            for (int i = 0; i < 2; ++i) writer.writeData(file, kRows, 1);
            done += writer.finishHandle(file, data, true, 1) == 0;
            writer.PrepareForPushOrPull(file, config, 1);
        });
    for (std::thread& thread : threads) thread.join();
    const std::string list = read(day / "1215/FileList.txt");
    EXPECT_LE(done, 4);
    EXPECT_EQ(std::ranges::count(list, '\n'), done);
    std::size_t files = 0;
    for (const auto& entry : fs::directory_iterator(day / "1215")) {
        if (entry.path().filename() == "FileList.txt") continue;
        ++files;
        EXPECT_THAT(list, testing::HasSubstr(entry.path().filename().string() + "\n"));
        EXPECT_EQ(read(entry.path()), " H,S,2          \nDeviceID,1001\n" + kRows + kRows);
    }
    EXPECT_EQ(files, done);

    // There is room for the file, but not for its line in the list.
    fill(8192);
    CNBIDataHandle data = dataSet(5, {2024, 3, 1, 12, 30});
    EXPECT_EQ(writer.createFolderHandle(config, data, 1), 0u);
    NBIFilePtr file = writer.createHandle(config, data, 1);
    fill(0);
    EXPECT_EQ(writer.finishHandle(file, data, true, 1), rc::FileNotWritten);
    EXPECT_EQ(tree(day / "1230tmp"), (std::vector<std::string>{"FileList.txt"}));
    EXPECT_EQ(read(day / "1230tmp/FileList.txt"), "");
}

TEST_F(SmallDisk, DeletesOldArchivesForNewDLMFiles) {
    if (!isOnSmallDisk()) return;
    const fs::path northbound = fs::path(disk()) / "nbinterface";
    for (const char* day : {"01", "02", "03", "04", "05", "06", "07"})
        write(northbound / "DSLAM" / ("ZQK_T4100DWV_" + std::string(day) + "0124_0000.tar.gz"),
              std::string(20'000, 'a'));
    fill(10'000);
    CNBIConfigData config;
    config.mainHeaderFields[EnNBFileType::Sys] = {{"EmsID", {1, "EMS"}}};
    config.bodyHeaderColumns[EnNBFileType::Sys] = {{"MOID", {1, "MO"}}};
    config.meEntries[EnNBFileType::Sys] = {{"a", {1, "", "A"}}};
    CNBIDataHandle data = dataSet();
    data.deviceName = "D";

    doneWithOldFolders(true);
    CPMSDLMFileWriter_R writer;
    NBIFilePtr file = writer.createHandle(config, data, 1);
    EXPECT_EQ(writer.writeData(file, {{"T", {"0/1", "t", {{1, kRows}}}}}), 0u);
    EXPECT_EQ(writer.finishHandle(file, data, true, 1), 0u);
    EXPECT_EQ(tree(northbound / "DSLAM").size(), 2) << "five were deleted";
    EXPECT_EQ(read(northbound / "PMS_TEMP/DSLAM_SYS/01_03_2024_12_15/ZQK_T4100DWV_D_SYS_01_03_2024_12_15.csv"),
              "EMS,T4100DWV\n\nMO,A\n0/1," + kRows + ",\nEOF\n");

    data.deviceName = "E";
    file = writer.createHandle(config, data, 1);
    EXPECT_EQ(writer.writeData(file, {{"T", {"0/1", "t", {{1, kRows + kRows + kRows}}}}}), rc::NoOldArchive);
    EXPECT_EQ(writer.finishHandle(file, data, true, 1), rc::NoOldArchive);
    EXPECT_THAT(tree(northbound / "DSLAM"), IsEmpty());
    EXPECT_EQ(tree(northbound / "PMS_TEMP").size(), 1);
}

TEST_F(SmallDisk, DeletesIncompleteProvisioningFiles) {
    if (!isOnSmallDisk()) return;
    CNBIConfigData config;
    config.mainHeaderFields[EnNBFileType::Provisio] = {{"EmsID", {1, "EMS"}}};
    config.bodyHeaderColumns[EnNBFileType::Provisio] = {{"MOID", {1, "MO"}}};
    config.meEntries[EnNBFileType::Provisio] = {{"a", {1, "", "A"}}};
    CProvisioFileWriter writer;
    fill(20'000);
    EXPECT_EQ(writer.initialProcessing(config, dataSet()), 0u);
    for (const std::string& value : {kRows, std::string("fits")})
        writer.addDataToQueue(std::make_unique<ProvisioRows>(ProvisioRows{{"D", {"T", "M", "t", {{1, value}}}}}));
    EXPECT_EQ(writer.finalProcessing(dataSet()), rc::Failed);
    EXPECT_THAT(tree(fs::path(disk()) / "nbinterface"), ElementsAre("northbound/provisio/"));
}
