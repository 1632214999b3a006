#include "adapters/kz/task_reports.h"
#include "dbgate/testing/installation.h"
#include "pm_common/settings.h"

#include <gmock/gmock.h>

using namespace bulk_file;
using namespace kz;
using enum EnNBFileType;
using testing::ElementsAre;

namespace {

const refl::CDateTime now(2024, 3, 1, 10);

class TaskReports : public testing::Test {
protected:
    TaskReports() { installation.run("INSERT INTO TDT_INDICATOR_GRP_FILE_TYPE VALUES (1, 6), (2, 8), (3, 7), (4, 9)"); }
    static CKZBulkTaskReport report(u32 group, int object) {
        return {.devId = 12,
                .indicatorGrpId = group,
                .time = now,
                .object = {object, 0},
                .values = {{"A"}, {StBulkIndiValues{"line", "DSL", {"1"}}}}};
    }
    std::vector<EnNBFileType> merge(const std::vector<ObjectReports>& reports, std::vector<StNBDLMData> defaults = {}) {
        files.clear();
        combinSameTypeReport(reports, std::move(defaults), pools.getMemPool(),
                             [this](StNBDLMData file) { files.push_back(std::move(file)); });
        std::vector<EnNBFileType> types;
        for (const StNBDLMData& file : files) types.push_back(file.type);
        return types;
    }

    const TestInstallation installation;
    BulkMemPools pools;
    std::vector<StNBDLMData> files;
};

} // namespace

TEST_F(TaskReports, AreOneFileForEachKind) {
    ASSERT_THAT(merge({{report(2, 1), report(1, 1)}, {}, {report(1, 2)}, {report(4, 3)}, {report(3, 1)}}),
                ElementsAre(Adsl, Segment, Eth));
    EXPECT_EQ(files[0].objects.size(), 2u);
    EXPECT_EQ(files[0].objects[std::pair(1, 0)].size(), 2u) << "both tasks";
    EXPECT_EQ(files[0].start, now - std::chrono::hours(1));
    EXPECT_EQ(files[0].end, now);
    EXPECT_TRUE(files[0].memory);

    CPMSCommonFunctions::SetKwtsConfigValue("PM_COLLECT_CORE", "PMS_NB_DATE_TIME_USING_DEVICE_TIME_OR_NMS_TIME", "1",
                                            "PUBLIC");
    ASSERT_THAT(merge({{report(3, 1)}}, {{.devId = 7, .type = Adsl}}), ElementsAre(Adsl, Segment))
        << "the given one as it is";
    EXPECT_TRUE(files[0].devId == 7 && files[0].objects.empty());
    EXPECT_EQ(files[1].start, now - std::chrono::minutes(15));
    EXPECT_THAT(merge({{report(1, 1)}, {report(99, 1)}}, {{.type = Adsl}}), ElementsAre()) << "a group in no file";
}
