/*
 * Sends a batch of five performance records to processPMData and reads the stored values back with
 * getPMData, once per database parameter. Three of the records are altered in different ways, so
 * the values that come back show which records were stored. A batch sent after the shutdown must
 * be refused.
 */
#include "collect_core/store_records.h"
#include "data_store/library.h"
#include "data_store/queries/pm_data.h"
#include "dbgate/testing/installation.h"
#include <set>

namespace {

const refl::CDateTime TEN(2026, 1, 31, 10);

ReportList records() {
    ReportList list;
    for (int port = 1; port <= 5; ++port) {
        auto& record = list.emplace_back(std::make_unique<StructResourceData>());
        record->uDevID = 12;
        record->strResID = "NE=12,PORT=" + std::to_string(port);
        record->varMonitorTime = TEN;
        record->uIndiGroupID = 7;
        record->uGranularity = 15;
        record->lstIndiValue.emplace_back().uIndiID = 1001;
        record->lstIndiValue.back().strValue = std::to_string(port) + ".500000";
    }
    return list;
}

class ProcessPMData : public testing::TestWithParam<Database> {
protected:
    TestInstallation installation{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Databases, ProcessPMData, bothDatabases, databaseName);

} // namespace

TEST_P(ProcessPMData, StoresOnlyFinalDataWithValues) {
    ReportList list = records();
    // Each port stores its own number plus .5, so a value identifies its record: indexes 1, 2 and
    // 3 are ports 2, 3 and 4, which leaves 1.5 and 5.5.
    list[1]->lstIndiValue.clear();
    list[2]->uCollType = EnCollectionType::Tca;
    list[3]->bFinalValue = false;
    EXPECT_EQ(processPMData(&list, nullptr), rc::Ok);
    EXPECT_TRUE(list.empty());
    EXPECT_EQ(processPMData(nullptr, nullptr), rc::Ok);
    PMSFinishDataAccessInfoLib();

    dao::CSqlSession session;
    std::list<std::string> resIds;
    for (const ReportPtr& record : records()) resIds.push_back(record->strResID);
    PMRows rows;
    // The precision of 1 turns the sent 1.500000 into 1.5.
    EXPECT_EQ(getPMData(resIds, TEN, TEN, 7, 15, EnumLogicType::Or,
                        {{.indicatorId = 1001, .columnName = "I1001", .valueType = 2, .precision = 1}}, rows, session,
                        false),
              rc::Ok);
    std::set<std::string> values;
    for (const auto& row : rows) values.insert(row.valueList.front());
    EXPECT_EQ(values, (std::set<std::string>{"1.5", "5.5"}));

    list = records(); // after the shutdown
    EXPECT_EQ(processPMData(&list, nullptr), rc::ProcessStopping);
    // A refused batch stays with the caller; an accepted one is emptied.
    EXPECT_EQ(list.size(), 5u);
}
