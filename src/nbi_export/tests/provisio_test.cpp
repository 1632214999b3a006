#include "nbi_export/provisio_writer.h"

#include "common/result_codes.h"
#include "data_set.h"
#include "pm_common/settings.h"

#include <gmock/gmock.h>

namespace fs = std::filesystem;
using namespace nbi_export;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class ProvisioningFiles : public testing::Test {
protected:
    ProvisioningFiles() {
        const auto type = EnNBFileType::Provisio;
        config.mainHeaderFields[type] = {{"EmsID", {1, "EMS"}}, {"FileVersionNum", {2, "Version"}}};
        config.bodyHeaderColumns[type] = {{"DeviceID", {1, "Device"}}, {"MOID", {2, "MO"}}};
        config.meEntries[type] = {{"a", {1, "", "A"}}, {"b", {2, "", "A"}}, {"c", {3, "", "C"}}};
    }
    static std::unique_ptr<ProvisioRows> rows(const std::string& device) {
        return std::make_unique<ProvisioRows>(
            ProvisioRows{{device, {"PORT", "0/1", "10:30", {{1, "x"}, {3, "-1879048191"}}}}});
    }

    const NbiInstallation installation;
    const fs::path directory = installation.share / "nbinterface/northbound/provisio";
    CNBIConfigData config;
    CProvisioFileWriter writer;
};

} // namespace

TEST_F(ProvisioningFiles, HaveTheRowsOfTheirPeriod) {
    writer.addDataToQueue(rows("too early"));
    CNBIDataHandle data = dataSet(0, {2026, 12, 18, 0, 0});
    data.fileTime = {2026, 12, 18, 10, 30};
    EXPECT_EQ(writer.initialProcessing(config, data), 0u);
    for (int device = 0; device < 100; ++device) writer.addDataToQueue(rows("D" + std::to_string(device)));
    EXPECT_EQ(writer.finalProcessing(data), 0u);
    EXPECT_EQ(writer.finalProcessing(data), 0u) << "nothing is open";
    writer.addDataToQueue(rows("too late"));

    const std::string name = "ZQK_T4100DWV_CM_18_12_2026_10_30.gz";
    EXPECT_THAT(tree(directory), ElementsAre("FileList_17_12_2026.txt", name)) << "midnight belongs to the day before";
    EXPECT_EQ(read(directory / "FileList_17_12_2026.txt"), name + "\n");
    const std::string text = output("gzip -dc " + (directory / name).string());
    EXPECT_TRUE(text.starts_with("EMS,T4100DWV\nVersion,01\n\nDevice,MO,A,A,C\nD0,0/1,x,,\nD1,"));
    EXPECT_TRUE(text.ends_with("\nD99,0/1,x,,\nEOF\n"));
    EXPECT_EQ(std::ranges::count(text, '\n'), 105);

    EXPECT_EQ(writer.initialProcessing(config, data), rc::Failed) << "the file already exists";
    EXPECT_EQ(writer.initialProcessing({}, dataSet()), rc::Failed) << "without a format";
}

TEST_F(ProvisioningFiles, AreCompressedLaterAfterAFailure) {
    write(directory / "ZQK_T4100DWV_CM_16_12_2026_10_15.csv", "all\nEOF\n");
    write(directory / "ZQK_T4100DWV_CM_16_12_2026_10_30.csv.1.part");
    EXPECT_EQ(writer.initialProcessing(config, dataSet()), 0u);
    const fs::path compressed = directory / "ZQK_T4100DWV_CM_16_12_2026_10_15.gz";
    EXPECT_EQ(output("gzip -dc " + compressed.string()), "all\nEOF\n");
    EXPECT_EQ(read(directory / "FileList_16_12_2026.txt"), compressed.filename().string() + "\n");
    EXPECT_FALSE(fs::exists(directory / "ZQK_T4100DWV_CM_16_12_2026_10_15.csv"));
}

TEST_F(ProvisioningFiles, OldOnesAreDeleted) {
    for (const char* name : {"ZQK_T4100DWV_CM_12_12_2026_10_30.gz", "ZQK_T4100DWV_CM_12_12_2026_10_45.csv",
                             "ZQK_T4100DWV_CM_13_12_2026_00_00.gz", "FileList_12_12_2026.txt",
                             "FileList_13_12_2026.txt", "ZQK_CM_x.gz", "readme"})
        write(directory / name);
    writer.clearOverdueFile({2026, 12, 18, 23, 59}, config);
    EXPECT_THAT(tree(directory),
                ElementsAre("FileList_13_12_2026.txt", "ZQK_CM_x.gz", "ZQK_T4100DWV_CM_13_12_2026_00_00.gz", "readme"));
}
