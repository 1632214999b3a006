#include "adapters/bulk_file/testing/format_file.h"
#include "adapters/kz/northbound_files.h"
#include "adapters/kz/task_reports.h"
#include "pm_common/settings.h"
#include "pm_common/testing/nbi_installation.h"
#include "tracelog/log_capture.h"
#include "zarvo_sdk/testing/eventually.h"

#include <gmock/gmock.h>

using namespace bulk_file;
using namespace kz;
using enum EnNBFileType;
using testing::ElementsAre;

namespace {

const refl::CDateTime now(2024, 3, 1, 10);

class TaskReports : public testing::Test {
protected:
    TaskReports() {
        installation.run("INSERT INTO TDT_INDICATOR_GRP_FILE_TYPE VALUES (1, 6), (2, 8), (3, 7), (4, 9), (4, 6)");
    }
    static CKZBulkTaskReport report(u32 group, int object) {
        return {.devId = 12,
                .indicatorGrpId = group,
                .time = now,
                .object = {object, 0},
                .values = {{"A"}, {StBulkIndiValues{"line", "DSL", {"1"}}}}};
    }
    std::vector<EnNBFileType> merge(const std::vector<ObjectReports>& reports, std::vector<StNBDLMData> defaults = {}) {
        files.clear();
        combinSameTypeReport(reports, std::move(defaults), std::make_shared<int>(),
                             [this](StNBDLMData file) { files.push_back(std::move(file)); });
        std::vector<EnNBFileType> types;
        for (const StNBDLMData& file : files) types.push_back(file.type);
        return types;
    }

    const NbiInstallation installation;
    std::vector<StNBDLMData> files;
};

} // namespace

TEST_F(TaskReports, AreWrittenToOneFileForEachKind) {
    const LogCapture log;
    ASSERT_THAT(merge({{report(2, 1), report(1, 1)}, {}, {report(1, 2)}, {report(4, 3)}, {report(3, 1)}}),
                ElementsAre(Adsl, Segment, Eth));
    EXPECT_TRUE(log.has("double Indicator Grp IDs in table TDT_INDICATOR_GRP_FILE_TYPE. The Indicator GrpID is 4"));
    EXPECT_EQ(files[0].objects.size(), 2u);
    EXPECT_EQ(files[0].objects[std::pair(1, 0)].size(), 2u) << "both tasks";
    EXPECT_EQ(files[0].start, now - std::chrono::hours(1));
    EXPECT_EQ(files[0].end, now);
    EXPECT_TRUE(files[0].memory);

    CPMSCommonFunctions::SetKwtsConfigValue("PM_COLLECT_CORE", "PMS_NB_DATE_TIME_USING_DEVICE_TIME_OR_NMS_TIME", "1",
                                            "PUBLIC");
    ASSERT_THAT(merge({{report(3, 1)}}, {{.devId = 7, .type = Adsl}}), ElementsAre(Adsl, Segment))
        << "the given one is not changed";
    EXPECT_TRUE(files[0].devId == 7 && files[0].objects.empty());
    EXPECT_EQ(files[1].start, now - std::chrono::minutes(15));
    EXPECT_THAT(merge({{report(1, 1)}, {report(99, 1)}}, {{.type = Adsl}}), ElementsAre()) << "a group in no file";
}

TEST_F(TaskReports, AreCreatedFromRecords) {
    writeFormat(installation, "NB_DLM_CVALN_ETH_Format.xml", {"1002", "1001"});
    NorthboundFiles& northbound = NorthboundFiles::getInstance();
    northbound.start();
    CKZBulkUtilAdapter adapter(northbound.writer);
    EXPECT_FALSE(adapter.isNBFileMode());
    StructResourceData record{
        .uDevID = 12, .strResID = "NE=12,PORT=1", .varMonitorTime = now, .uIndiGroupID = 4, .uGranularity = 15};
    record.lstIndiValue = {{.uIndiID = 1001, .strValue = "5"}, {.uIndiID = 1002}};
    adapter.writeNBFile(record);
    record.strResID = "NE=12,PORT=2";
    adapter.writeNBFile(record);
    const auto file = installation.share / "nbinterface/DSLAM/ZQK_T4100DWV_NE-12_ETH_01_03_2024_10_00.csv";
    eventually([&] { return std::filesystem::exists(file); });
    northbound.writer.stop(); // it may still be writing another file
    EXPECT_THAT(read(file),
                testing::EndsWith("\nNE-12,\"NE=12,PORT=1\",,094500,`,5\nNE-12,\"NE=12,PORT=2\",,094500,`,5\nEOF\n"));
}
