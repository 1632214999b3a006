#include "collect_core/pm_data.h"
#include "data_store/library.h"
#include "dbgate/testing/installation.h"

TEST(PMData, WhatIsMeantToBeStoredIs) {
    const TestInstallation installation;
    const auto records = [] {
        ReportList list;
        for (int port = 1; port <= 5; ++port) {
            auto& record = list.emplace_back(std::make_unique<StructResourceData>());
            record->uDevID = 12;
            record->strResID = "NE=12,PORT=" + std::to_string(port);
            record->varMonitorTime = refl::CDateTime(2026, 1, 31, 10);
            record->uIndiGroupID = 7;
            record->uGranularity = 15;
            record->lstIndiValue.emplace_back().uIndiID = 1001;
            record->lstIndiValue.back().strValue = std::to_string(port);
        }
        return list;
    };
    ReportList list = records();
    list[1]->lstIndiValue.clear();
    list[2]->uCollType = EnCollectionType::Tca;
    list[3]->bFinalValue = false;
    EXPECT_EQ(processPMData(&list, nullptr), rc::Ok);
    EXPECT_TRUE(list.empty());
    EXPECT_EQ(processPMData(nullptr, nullptr), rc::Ok);

    PMSFinishDataAccessInfoLib();
    EXPECT_EQ(installation.value("SELECT SUM(I1001) FROM PMDataDB.PMS_7_15_R_20000"), "6");
    list = records();
    EXPECT_EQ(processPMData(&list, nullptr), rc::ProcessStopping);
    EXPECT_EQ(list.size(), 5u);
}
