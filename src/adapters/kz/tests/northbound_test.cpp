// Northbound files of KZ devices, with the installed formats.
#include "adapters/bulk_file/testing/format_file.h"
#include "adapters/kz/northbound_files.h"
#include "pm_common/testing/nbi_installation.h"

#include <gmock/gmock.h>

using namespace bulk_file;
using testing::ElementsAre;
using testing::EndsWith;
using enum EnNBFileType;

namespace fs = std::filesystem;

namespace {

class KzNorthboundFiles : public testing::Test {
protected:
    KzNorthboundFiles() {
        installFormats(installation);
        installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 43");
    }

    const NbiInstallation installation;
    const fs::path northbound = installation.share / "nbinterface";
    kz::NorthboundFiles& files = kz::NorthboundFiles::getInstance();
};

} // namespace

TEST_F(KzNorthboundFiles, AreEmptyForHoursThatAreOver) {
    write(northbound / "PMS_TEMP/ADSL/old/a.csv");
    files.emptyFileGenForMend(12, {2024, 3, 5, 10});
    const std::string folder = "PMS_TEMP/ADSL/05_03_2024_10_00/", file = "ZQK_T4100DWV_NE-12_ADSL_05_03_2024_10_00.csv";
    EXPECT_THAT(tree(northbound), ElementsAre("ADSL/", folder + file, folder + "a.csv"));
    EXPECT_THAT(read(northbound / folder / file),
                EndsWith("\n\nMOID,MOType,CollectionEndTime,OctetsReceived,OctetsSent\nEOF\n"));
    EXPECT_EQ(files.compressor.getQueue().size(), 1u);
    files.compressor.clearQueue();

    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 100");
    files.emptyFileGenForMend(12, {2024, 3, 5, 11});
    EXPECT_TRUE(files.compressor.getQueue().empty()) << "another type of device";
}

TEST_F(KzNorthboundFiles, CombineTheReportsOnAnObject) {
    StNBDLMData data{.devId = 12, .type = Dsl, .start = {2024, 3, 5, 9}, .end = {2024, 3, 5, 10}};
    data.objects[{1, 0}] = {{{"8031302"}, {{{"0/1", "LINE", {"7"}}}}}, {{"8031301"}, {{{"0/1", "LINE", {"5"}}}}}};
    data.objects[{2, 0}] = {{{"8031302"}, {{{"0/2", "LINE", {"`"}}}}}};
    EXPECT_TRUE(files.writer.generateNBFile(data));
    EXPECT_THAT(read(northbound / "DSLAM/ZQK_T4100DWV_NE-12_DSL_05_03_2024_10_00.csv"),
                EndsWith("OctetsSent\n0/1,LINE,090000,5,7\nEOF\n"));
}

TEST_F(KzNorthboundFiles, HaveValidLayouts) {
    int count = 0;
    for (const auto& entry : fs::recursive_directory_iterator(kShippedFormats))
        if (entry.path().filename().string().starts_with("NB_")) {
            EXPECT_TRUE(readNBFileFormat(entry.path())) << entry.path();
            ++count;
        }
    EXPECT_EQ(count, 2 * 17 + 3);
}
