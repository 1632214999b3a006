#include "adapters/ksl8/northbound_writer.h"

#include "dbgate/testing/installation.h"
#include "tracelog/log_capture.h"
#include "zarvo_sdk/testing/eventually.h"

#include <fstream>

using namespace ksl8;
namespace fs = std::filesystem;

namespace {

std::string read(const fs::path& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

std::shared_ptr<StCollectionReport> report(u32 devId) {
    auto made = std::make_shared<StCollectionReport>();
    made->uDevID = devId;
    made->uIndiGroupID = 7;
    made->uGranularity = 15;
    made->varMonitorTime = refl::CDateTime(2024, 3, 1, 10, 15);
    made->lstIndicator = {{.ulIndicatorID = 1001}, {.ulIndicatorID = 1002}};
    made->lstResource = {{"NE=12,PORT=1", "eth0", {"5", "7.25"}}, {"NE=12,PORT=2", "a \"b\"", {std::nullopt}}};
    return made;
}

} // namespace

TEST(NorthboundFiles, AreSentToTheFileServiceInOneArchive) {
    const TestInstallation installation;
    const fs::path folder = installation.root / "vyk/pms/data/7/15/20240301/1015";
    KSLFileWriter writer(2);
    writer.addMsgToQueue({report(12), nullptr, report(99)});
    eventually([&] { return fs::exists(folder / "1015.zip"); });
    EXPECT_TRUE(fs::exists(folder / "1015.zip"));
    EXPECT_TRUE(fs::exists(folder / "PM_IG7_99_15_20240301_1015.csv"));
    EXPECT_EQ(read(folder / "PM_IG7_12_15_20240301_1015.csv"),
              "Interface traffic,,2           \n"
              "DeviceID,DeviceName,ResourceID,ResourceName,CollectionTime,GranularityPeriod,1001,1002\n"
              "12,\"NE-12\",\"NE=12,PORT=1\",\"eth0\",2024-03-01 10:15:00,15,5,7.25\n"
              "12,\"NE-12\",\"NE=12,PORT=2\",\"a \"\"b\"\"\",2024-03-01 10:15:00,15,\n");
}

// The files of several devices are written in parallel, and each thread updates the folder's archive.
TEST(NorthboundFiles, OfManyDevicesShareAnArchive) {
    const TestInstallation installation;
    const fs::path archive = installation.root / "vyk/pms/data/7/15/20240301/1015/1015.zip";
    const LogCapture log(3);
    KSLFileWriter writer(8);
    for (u32 devId = 1; devId <= 40; ++devId) writer.addMsgToQueue({report(devId)});
    const std::string hasAll = "python3 -m zipfile -l " + archive.string() + " 2>&1 | grep -c csv | grep -qx 40";
    eventually([&] { return std::system(hasAll.c_str()) == 0; });
    EXPECT_EQ(std::system(hasAll.c_str()), 0);
    EXPECT_FALSE(log.has("Failed zip"));
}

TEST(NorthboundFiles, AreCompleteOrMissing) {
    const TestInstallation installation;
    CNBIDataHandle data{.collectionTime = refl::CDateTime(2024, 3, 1, 10, 15), .groupId = 7, .granularity = 15};
    CNBIConfigData config;
    config.nbiFileGenPath = "../elsewhere";
    EXPECT_NE(createFolderHandle(config, data), rc::Ok);
    config.nbiFileGenPath = (installation.root / "files").string();
    ASSERT_EQ(createFolderHandle(config, data), rc::Ok);
    {
        const FullDisk full;
        EXPECT_EQ(getRecordsAndGeneratefiles(*report(12), data), rc::NoSpaceLeft);
    }
    EXPECT_TRUE(fs::is_empty(data.folderPath));
    EXPECT_EQ(getRecordsAndGeneratefiles(*report(12), data), rc::Ok);
    EXPECT_TRUE(fs::exists(getFileName(data)));
}
