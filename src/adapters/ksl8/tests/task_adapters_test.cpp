// Devices that are not plain routers: packet transport, microwave, and real-time sessions on both.
#include "k8_fixture.h"

#include "adapters/ksl8/indicator_table.h"
#include "adapters/ksl8/upload_table.h"
#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "snmp/testing/agent.h"

#include <fstream>

using namespace ksl8;
namespace mib = bulk_statistics;

namespace {

// Device 12 is a QLT5400. Template 2 only has thresholds; the device's numbers for indicators 1001 and 1002 are 7 and
// 8.
class PacketTransport : public K8 {
protected:
    PacketTransport() {
        installation.run(R"(
            UPDATE TDT_DEVICE_TYPE SET IS_QLT5400 = 1;
            UPDATE TDT_INDICATOR_GROUP SET TASK_TYPE = 7;
            INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE) VALUES (2, 100, 1);
            INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID)
                VALUES (2, 100, 7, 1001), (2, 100, 7, 1002))");
        std::filesystem::create_directories((installation.root / kIndicatorFile).parent_path());
        std::ofstream(installation.root / kIndicatorFile) << R"(<A><B><CFG IndID=" 7 " Value="1001"/></B>
            <CFG IndID="8" Value="1002"/><CFG IndID="9" Value="1002"/><CFG Value="1003"/></A>)";
        restart();
    }
    static std::shared_ptr<stCollectionTask> thresholdTask(std::vector<StTaskThreshold> thresholds) {
        auto made = task(7, 1, 2);
        made->enCollType = EnCollectionType::Tca;
        made->lstThreshold = std::move(thresholds);
        for (CollectionPtr& collection : made->lstCollection) {
            auto copy = std::make_shared<_stPMCollectionInfo>(*collection);
            copy->uTmplID = 0;
            copy->uTCATmplID = 2;
            copy->oCollectionIndex.enColType = EnCollectionType::Tca;
            collection = std::move(copy);
        }
        for (const u32 id : {1001u, 1002u}) {
            StructIndicatorInfo indicator;
            indicator.ulIndicatorID = id;
            indicator.strUnit = id == 1002 ? "%" : "octet/s";
            made->vecIndicator.push_back(std::make_shared<const StructIndicatorInfo>(indicator));
        }
        return made;
    }
    // "7.1: 5 4, …": indicator, 1 for an upper threshold, first and second value.
    static std::string thresholds(const std::string& task = kThresholdTask) {
        std::string text;
        const auto low = column(mib::kThresholdFirstLow), second = column(mib::kThresholdSecondLow);
        for (std::size_t i = 0; i < low.size() && i < second.size(); ++i) {
            const std::string row = low[i].get_printable_oid().substr(mib::kThresholdFirstLow.oid.size() + 1),
                              own = CPMSCommonFunctions::EncodeAscii(task) + ".12.";
            if (row.starts_with(own))
                text += row.substr(own.size()) + ": " + low[i].get_printable_value() + ' ' +
                        second[i].get_printable_value() + ", ";
        }
        return text;
    }
    static std::string value(const MibObject& object, const std::string& task) {
        const std::string oid = std::string(object) + '.' + CPMSCommonFunctions::EncodeAscii(task);
        for (const Vb& cell : column(object))
            if (cell.get_printable_oid() == oid) return cell.get_printable_value();
        return "";
    }

    static constexpr const char *kThresholdTask = "n123_g15_i100_t2",
                                *kIndicatorFile = "etc/oss_cfg/pms/qzw/revadi/conf/IndicatorCfg.xml";
};

} // namespace

TEST_F(PacketTransport, ThresholdsFollowTheirTemplate) {
    const ManagedDevice device(installation);
    const auto first = thresholdTask({{1001, true, 5, 4}, {1001, false, 1, 2}, {1002, true, 0.5, 0.3}});
    ASSERT_EQ(adapter->ApplyConfigOnDevice({first}, errors), rc::Ok);
    EXPECT_EQ(value(mib::kTaskType, kThresholdTask), "7");
    EXPECT_EQ(value(mib::kTaskRecordFile, kThresholdTask), "2") << "no files";
    EXPECT_EQ(value(mib::kTaskPeriod, kThresholdTask), "");
    EXPECT_EQ(thresholds(), "7.1: 5 4, 7.2: 1 2, 8.1: 50 30, ");

    const auto change = [&](EnTaskChange kind, std::vector<StTaskThreshold> changed) {
        return adapter->ModifyConfigOnDevice(thresholdTask(std::move(changed)), kind, {});
    };
    EXPECT_EQ(change(EnTaskChange::Thresholds, {{1001, true, 6, 5}, {1002, false, 0.1, 0.2}}), rc::Ok);
    EXPECT_EQ(thresholds(), "7.1: 6 5, 7.2: 1 2, 8.1: 50 30, 8.2: 10 20, ") << "one has changed, one is new";
    EXPECT_EQ(change(EnTaskChange::RemoveIndicators, {{1002, true}, {1002, false}}), rc::Ok);
    EXPECT_EQ(thresholds(), "7.1: 6 5, 7.2: 1 2, ");
    EXPECT_EQ(change(EnTaskChange::RemoveIndicators, {{1002, true}}), rc::Ok) << "it was already deleted";
    EXPECT_EQ(change(EnTaskChange::AddIndicators, {{1002, true, 0.57, 0.29}, {1001, true, 9, 8}}), rc::Ok);
    EXPECT_EQ(thresholds(), "7.1: 9 8, 7.2: 1 2, 8.1: 57 29, ") << "one already existed with other values";
    EXPECT_EQ(change(EnTaskChange::Plan, {}), rc::Failed);

    EXPECT_EQ(adapter->updateCollectionStatus(false, {first}, errors), rc::Ok);
    EXPECT_TRUE(measured(kThresholdTask).empty());
    EXPECT_EQ(adapter->updateCollectionStatus(true, {first}, errors), rc::Ok);
    EXPECT_EQ(measured(kThresholdTask), (std::set<std::string>{"P1", "P2"}));
    EXPECT_EQ(thresholds(), "7.1: 5 4, 7.2: 1 2, 8.1: 50 30, ") << "as in its task";
    EXPECT_EQ(adapter->DeleteConfigOnDevice({first}, errors), rc::Ok);
    EXPECT_EQ(thresholds(), "");
    EXPECT_EQ(change(EnTaskChange::Thresholds, {{1001, true, 6, 5}}), rc::Failed) << "no such task";
    EXPECT_TRUE(errors.empty());
}

TEST_F(PacketTransport, ThresholdsAreDeletedWithTheirGroup) {
    installation.run("INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, "
                     "FORMULA) VALUES (100, 1003, 2, 8, '1@')");
    const ManagedDevice device(installation);
    const auto octets = thresholdTask({{1001, true, 5, 4}}), errorCount = thresholdTask({{1003, true, 3, 2}});
    errorCount->ulIndiGroupID = 8;
    for (CollectionPtr& collection : errorCount->lstCollection) {
        auto copy = std::make_shared<_stPMCollectionInfo>(*collection);
        copy->oCollectionIndex.ulIndiGroupID = 8;
        collection = std::move(copy);
    }
    ASSERT_EQ(adapter->ApplyConfigOnDevice({octets, errorCount}, errors), rc::Ok);
    EXPECT_EQ(thresholds(), "0.1: 3 2, 7.1: 5 4, ");
    EXPECT_EQ(adapter->DeleteConfigOnDevice({octets}, errors), rc::Ok);
    EXPECT_EQ(measured(kThresholdTask), (std::set<std::string>{"P1", "P2"}));
    EXPECT_EQ(thresholds(), "0.1: 3 2, ");
}

TEST_F(PacketTransport, ReachTheUploadServerByVpn) {
    const ManagedDevice device(installation);
    int status = 0;
    PPSnmp session(status);
    CKSL8FtpMibTable table(session, ManagedDevice::record());
    _StxFtpConfigInfo server{.strServerIP = "10.1.2.3", .strUserName = "pm", .strPassword = "not encrypted"};
    EXPECT_EQ(table.AddFtpInfoOnDevice(server, "ftproot", 7), rc::Failed);
    EXPECT_TRUE(column(mib::kServerAddress).empty());
    ZARVOAESCipher::encryptEx("secret", server.strPassword);
    EXPECT_EQ(table.AddFtpInfoOnDevice(server, "ftproot", 7), rc::Ok);
    EXPECT_EQ(column(mib::kServerVpnType).at(0).get_printable_value(), std::string("1")) << "regardless of other types";
}

TEST_F(PacketTransport, LostTasksAreRestoredWithThresholds) {
    const auto watched = thresholdTask({{1001, true, 5, 4}});
    {
        const ManagedDevice device(installation);
        ASSERT_EQ(adapter->ApplyConfigOnDevice({watched}, errors), rc::Ok);
    }
    const ManagedDevice anew(installation);
    auto more = thresholdTask({{1001, true, 5, 4}});
    for (CollectionPtr& collection : more->lstCollection) {
        auto copy = std::make_shared<_stPMCollectionInfo>(*collection);
        copy->oPMRes.strMibIndex += "0";
        copy->oPMRes.strResID += "0"; // ports 10 and 20
        copy->oCollectionIndex.strResID = copy->oPMRes.strResID;
        collection = std::move(copy);
    }
    ASSERT_EQ(adapter->ApplyConfigOnDevice({more}, errors), rc::Ok);
    EXPECT_EQ(measured(kThresholdTask), (std::set<std::string>{"P1", "P10", "P2", "P20"}));
    EXPECT_EQ(thresholds(), "7.1: 5 4, ");
}

TEST_F(PacketTransport, LostThresholdsOfOtherGroupsAreRestored) {
    installation.run(
        "INSERT INTO PMS_TEMPLATE_THRESHOLD (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, "
        "INDICATOR_ID, SEQUENCE, TRIGGER_VALUE, CLEAR_VALUE, ALARM_LEVEL) VALUES (2, 100, 7, 1001, 1, 5, 4, 1)");
    const auto watched = thresholdTask({{1001, true, 5, 4}}), other = thresholdTask({});
    watched->lstCollection.pop_back();
    other->lstCollection.pop_front();
    other->ulIndiGroupID = 8;
    ASSERT_EQ(CCollectTaskInfo::getInstance()->insertCollectTaskInfoinMem(watched->lstCollection, errors, true),
              rc::Ok);
    ManagedDevice device(installation, "--refuse " + rowOf("P2", kThresholdTask));
    ASSERT_EQ(adapter->ApplyConfigOnDevice({watched}, errors), rc::Ok);
    device.reset();
    EXPECT_EQ(adapter->ApplyConfigOnDevice({other}, errors), rc::Failed);
    EXPECT_EQ(measured(kThresholdTask), std::set<std::string>{"P1"});
    EXPECT_EQ(thresholds(), "7.1: 5 4, ");
    CCollectTaskInfo::getInstance()->removeCollections(watched->lstCollection);
}

TEST_F(PacketTransport, MissedThresholdsAreRestoredLater) {
    SnmpAgent agent;
    ManagedDevice::manage(installation, agent.port());
    installation.run("UPDATE INV_SNMP_PARA SET SET_COMMUNITY = GET_COMMUNITY");
    const auto watched = thresholdTask({{1001, true, 5, 4}});
    ASSERT_EQ(adapter->ApplyConfigOnDevice({watched}, errors), rc::Ok);
    agent.put(Vb(Oid(std::string(mib::kTaskRowStatus) + '.' + CPMSCommonFunctions::EncodeAscii(kThresholdTask))));
    agent.onSet = [&](const Pdu& request) { // it answers the one with the resources, but none after it
        agent.beSilent(request.get_vb(0).get_printable_oid().starts_with(mib::kResourceRowStatus.oid));
        return 0;
    };
    EXPECT_EQ(adapter->ApplyConfigOnDevice({watched}, errors), rc::Failed);
    agent.beSilent(false);
    EXPECT_EQ(adapter->findLostTasks({watched}).size(), 1u) << "the next period tries again";
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
}

TEST_F(PacketTransport, WaitsForASilentDeviceOnce) {
    SnmpAgent agent;
    agent.beSilent(true);
    ManagedDevice::manage(installation, agent.port());
    EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 2), task(8, 1, 2), thresholdTask({})}, errors), rc::Failed);
    EXPECT_EQ(errors.size(), 6u);
    EXPECT_EQ(agent.requests().size(), 2u) << "one request and its repetition";
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
}

// There are more thresholds than a request can contain. The device refuses one of them and gets all others.
TEST_F(PacketTransport, ARefusedThresholdDoesNotAffectOthers) {
    installation.run(R"(
        WITH RECURSIVE IDS(I) AS (SELECT 3000 UNION ALL SELECT I + 1 FROM IDS WHERE I < 3084)
        INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA)
            SELECT 100, I, 2, 7, '1@' FROM IDS)");
    std::ofstream file(installation.root / kIndicatorFile);
    std::vector<StTaskThreshold> many;
    file << "<CFGS>";
    for (u32 id = 3000; id < 3085; ++id) {
        many.push_back({id, true, 2, 1});
        file << "<CFG IndID='" << id - 2999 << "' Value='" << id << "'/>";
    }
    file << "</CFGS>";
    file.close();
    restart();
    const auto row = [](int number) {
        return std::string(mib::kThresholdRowStatus) + '.' + CPMSCommonFunctions::EncodeAscii(kThresholdTask) + ".12." +
               std::to_string(number) + ".1";
    };
    {
        const ManagedDevice device(installation, "--refuse " + row(50));
        EXPECT_EQ(adapter->ApplyConfigOnDevice({thresholdTask(many)}, errors), rc::Ok);
        EXPECT_EQ(column(mib::kThresholdRowStatus).size(), 84u);
        EXPECT_EQ(adapter->DeleteConfigOnDevice({thresholdTask(many)}, errors), rc::Ok);
    }
    const ManagedDevice device(installation, "--refuse " + std::string(mib::kThresholdRowStatus));
    EXPECT_EQ(adapter->ApplyConfigOnDevice({thresholdTask(many)}, errors), rc::Failed) << "none was accepted";
    EXPECT_EQ(errors.size(), 2u);
    EXPECT_EQ(taskNames(), "");
    EXPECT_EQ(stored(), "0 0");
}

TEST_F(PacketTransport, SessionsHaveTheirOwnThresholds) {
    installation.run(R"(
        INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES (9, 7500, 'TWAMP');
        INSERT INTO PMS_TWAMP_SESSION VALUES ('NE=12,PORT=1', 101), ('NE=12,PORT=2', 102))");
    const ManagedDevice device(installation);
    const auto change = [&](std::vector<StTaskThreshold> thresholds) {
        const auto sessions = thresholdTask(std::move(thresholds));
        sessions->ulIndiGroupID = 9;
        return adapter->ModifyConfigOnDevice(sessions, EnTaskChange::AddIndicators, {});
    };
    EXPECT_EQ(change({{1, true, 9, 9}, {19867, true, 7.9, 1e12}, {19860, false, 8, 8}, {19860, true, 3, -1}}), rc::Ok);
    std::string rows;
    for (const Vb& cell : column("1.3.6.1.4.1.32473.5.25.333.1.1"))
        rows += cell.get_printable_oid().substr(31) + '=' + cell.get_printable_value() + ' ';
    EXPECT_EQ(rows, "10.1.2.101=3 10.1.2.102=3 10.1.3.101=-1 10.1.3.102=-1 10.1.99.101=4 10.1.99.102=4 "
                    "12.1.2.101=7 12.1.2.102=7 12.1.3.101=2147483647 12.1.3.102=2147483647 12.1.99.101=4 "
                    "12.1.99.102=4 ");
    EXPECT_EQ(change({}), rc::Ok) << "an indicator without thresholds";
    installation.run("DELETE FROM PMS_TWAMP_SESSION WHERE SESSION_ID = 102");
    EXPECT_EQ(change({{19860, true, 3, -1}}), rc::Failed);
}

// Devices don't create rows that already exist, and don't change missing ones.
TEST_F(PacketTransport, ThresholdsOfSessionsCanChange) {
    installation.run(R"(
        INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES (9, 7500, 'TWAMP');
        INSERT INTO PMS_TWAMP_SESSION VALUES ('NE=12,PORT=1', 101), ('NE=12,PORT=2', 102))");
    const std::string table = "1.3.6.1.4.1.32473.5.25.333.1.1.10.1.";
    std::mutex lock;                                       // the agent has its own thread
    std::map<std::string, std::string> rows{{"102", "1"}}; // by session; this one already exists
    std::string refused;                                   // a session
    SnmpAgent agent;
    agent.onSet = [&](const Pdu& request) {
        const std::lock_guard guard(lock);
        auto changed = rows;
        for (int i = 0; i < request.get_vb_count(); ++i) {
            const Vb& cell = request.get_vb(i);
            const std::string oid = cell.get_printable_oid().substr(table.size()), row = oid.substr(oid.find('.') + 1),
                              value = cell.get_printable_value();
            const bool hasStatus =
                request.get_vb(request.get_vb_count() - 1).get_printable_oid().starts_with(table + "99");
            if (row == refused || (hasStatus ? value == "4" && rows.contains(row) : !rows.contains(row))) return 12;
            if (oid.starts_with("2.")) changed[row] = value;
            if (oid.starts_with("99.") && value == "6") changed.erase(row);
        }
        rows = changed;
        return 0;
    };
    ManagedDevice::manage(installation, agent.port());
    installation.run("UPDATE INV_SNMP_PARA SET SET_COMMUNITY = GET_COMMUNITY");
    const auto change = [&](EnTaskChange kind, double value) {
        const auto sessions = thresholdTask({{19860, true, value, 1}});
        sessions->ulIndiGroupID = 9;
        return adapter->ModifyConfigOnDevice(sessions, kind, {});
    };
    const auto haveBoth = [&](const std::string& value) {
        const std::lock_guard guard(lock);
        return rows == std::map<std::string, std::string>{{"101", value}, {"102", value}};
    };
    EXPECT_EQ(change(EnTaskChange::AddIndicators, 5), rc::Ok);
    EXPECT_TRUE(haveBoth("5"));
    EXPECT_EQ(change(EnTaskChange::Thresholds, 7), rc::Ok);
    EXPECT_TRUE(haveBoth("7"));
    {
        const std::lock_guard guard(lock);
        rows.erase("101");
    }
    EXPECT_EQ(change(EnTaskChange::Thresholds, 8), rc::Ok);
    EXPECT_TRUE(haveBoth("8"));
    EXPECT_EQ(change(EnTaskChange::RemoveIndicators, 0), rc::Ok);
    {
        const std::lock_guard guard(lock);
        EXPECT_TRUE(rows.empty());
        refused = "101";
    }
    EXPECT_EQ(change(EnTaskChange::AddIndicators, 9), rc::Failed);
    const std::lock_guard guard(lock);
    EXPECT_EQ(rows["102"], "9") << "the other session is watched";
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
}

// The groups of a template have changed, and with them the task type, before its collections are deleted.
TEST_F(PacketTransport, TasksAreFoundWhenTheirTypeHasChanged) {
    installation.run("UPDATE TDT_INDICATOR_GROUP SET TASK_TYPE = 6");
    const ManagedDevice device(installation);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 2)}, errors), rc::Ok);
    EXPECT_EQ(taskNames(), "n123_g15_i100_t6 ");
    store(*task(7, 1, 2));
    installation.run("UPDATE TDT_INDICATOR_GROUP SET TASK_TYPE = 7");
    restart();
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(7, 1, 1)}, errors), rc::Ok);
    EXPECT_EQ(measured("n123_g15_i100_t6"), std::set<std::string>{"P2"});
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 3, 3)}, errors), rc::Ok);
    EXPECT_EQ(taskNames(), "n123_g15_i100_t6 n123_g15_i100_t7 ");

    installation.run("ALTER TABLE PMS_TEMPLATE_INDICATOR RENAME COLUMN MONITOR_TMPL_ID TO AWAY");
    EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, 4, 4)}, errors), rc::Failed)
        << "its type can't be determined at the moment";
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(7, 2, 3)}, errors), rc::Ok);
    EXPECT_EQ(taskNames() + stored(), "0 0");
}

TEST_F(PacketTransport, AResourceIsInTasksOfBothTypes) {
    installation.run(R"(
        UPDATE TDT_INDICATOR_GROUP SET TASK_TYPE = 6 WHERE INDICATOR_GRP_ID = 7;
        INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE) VALUES (3, 100, 0);
        INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID)
            VALUES (3, 100, 8, 1003))");
    const ManagedDevice device(installation);
    const auto octets = task(7, 1, 1), frames = task(8, 1, 1);
    auto copy = std::make_shared<_stPMCollectionInfo>(*frames->lstCollection.front());
    copy->uTmplID = 3;
    frames->lstCollection = {copy};
    ASSERT_EQ(adapter->ApplyConfigOnDevice({octets, frames}, errors), rc::Ok);
    store(*octets);
    store(*frames);
    installation.run("UPDATE PMS_COLLECTION SET MONITOR_TMPL_ID = 3 WHERE INDICATOR_GRP_ID = 8");
    restart();
    EXPECT_EQ(adapter->updateCollectionStatus(false, {frames}, errors), rc::Ok);
    EXPECT_EQ(measured("n123_g15_i100_t7"), std::set<std::string>{});
    EXPECT_EQ(measured("n123_g15_i100_t6"), std::set<std::string>{"P1"});
}

// Changes to custom periods also apply to the device's own measurements.
TEST_F(PacketTransport, CustomPeriodsChangeTheDevicesOwnTasks) {
    const ManagedDevice device(installation);
    int status = 0;
    PPSnmp session(status);
    CDevTable table(session, ManagedDevice::record());
    const std::string own = "mon_modifiablecycle_second";
    table.addToVBList(mib::kTaskRowStatus, CPMSCommonFunctions::EncodeAscii(own), std::int32_t(kCreateAndGo));
    ASSERT_EQ(table.write(), rc::Ok);
    const auto changed = task(7, 1, 1);
    changed->ulDevGranularity = 30;
    for (const u32 period : {1u, 2u})
        EXPECT_EQ(adapter->ModifyConfigOnDevice(changed, EnTaskChange::CustomPeriod, period), rc::Ok) << period;
    EXPECT_EQ(value(mib::kTaskPeriod, own), "1800");
    EXPECT_EQ(taskNames(), own + ' ') << "the other one is not created";
    EXPECT_EQ(adapter->ModifyConfigOnDevice(changed, EnTaskChange::CustomPeriod, 3u), rc::Failed);
}

// Rows for indicators contain the device's numbers; 0 means that it has none.
TEST_F(PacketTransport, IndicatorsCanHaveRows) {
    const std::string name = CPMSCommonFunctions::EncodeAscii(kThresholdTask),
                      refused = std::string(mib::kIndicatorRowStatus) + '.' + name + ".6.8";
    const ManagedDevice device(installation, "--refuse " + refused);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({thresholdTask({})}, errors), rc::Ok);
    int status = 0;
    PPSnmp session(status);
    IndicatorList indicators = thresholdTask({})->vecIndicator;
    indicators.insert(indicators.begin(), std::make_shared<const StructIndicatorInfo>());
    const auto change = [&](u32 number, int rowStatus) {
        return CKSL8IndicatorMibTable(session, ManagedDevice::record())
            .changeIndicatorsOnDevice(kThresholdTask, number, indicators, rowStatus, database->getIndicatorCfgMap(1));
    };
    EXPECT_EQ(change(5, kCreateAndGo), 0u);
    std::string rows;
    for (const Vb& row : column(mib::kIndicatorRowStatus))
        rows += row.get_printable_oid().substr(mib::kIndicatorRowStatus.oid.size() + name.size() + 2) + ' ';
    EXPECT_EQ(rows, "5.0 5.7 5.8 ");
    EXPECT_EQ(change(6, kCreateAndGo), 3u) << "the third one";
    EXPECT_EQ(change(5, kDestroy), 0u);
    EXPECT_TRUE(column(mib::kIndicatorRowStatus).empty());
}

// ---- real-time sessions

namespace {

std::shared_ptr<stCollectionTask> realTime(std::shared_ptr<stCollectionTask> task, int session) {
    task->nOperType = stCollectionTask::RealTime;
    task->ulDevGranularity = 0;
    for (CollectionPtr& collection : task->lstCollection) {
        auto copy = std::make_shared<_stPMCollectionInfo>(*collection);
        copy->lstExtAttr = {{"CLIENT_SESSION_ID", std::to_string(session)}};
        collection = std::move(copy);
    }
    return task;
}

} // namespace

TEST_F(PacketTransport, SessionsHaveSeparateTasks) {
    const ManagedDevice device(installation, "--refuse " + rowOf("P9", "rtp_43"));
    const auto ordinary = task(7, 1, 3);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({ordinary}, errors), rc::Ok);
    const std::string name = "n123_g15_i100_t7";
    EXPECT_EQ(value(mib::kTaskPeriod, name), "900");
    EXPECT_EQ(value(mib::kTaskGranularity, name), "0");
    EXPECT_EQ(value(mib::kTaskTransfer, name), "1");

    ASSERT_EQ(adapter->ApplyConfigOnDevice({realTime(task(7, 2, 2), 42), realTime(task(8, 4, 4), 42)}, errors), rc::Ok);
    EXPECT_EQ(measured("rtp_42"), (std::set<std::string>{"P2", "P4"}));
    EXPECT_EQ(value(mib::kTaskType, "rtp_42"), "8");
    EXPECT_EQ(adapter->ApplyConfigOnDevice({realTime(task(7, 9, 9), 43)}, errors), rc::Failed);
    EXPECT_EQ(errors.size(), 1u);
    EXPECT_EQ(taskNames(), "rtp_42 " + name + ' ') << "nothing to measure";
    EXPECT_EQ(stored(), "3 1") << "sessions are not stored";

    errors.clear();
    restart();
    EXPECT_EQ(adapter->DeleteConfigOnDevice({realTime(task(0, 1, 1), 42)}, errors), rc::Ok);
    EXPECT_EQ(taskNames(), name + ' ');
    EXPECT_EQ(measured(name).size(), 3u);
    EXPECT_TRUE(errors.empty());
}

TEST_F(K8, RoutersGetNoThresholds) {
    const ManagedDevice device(installation);
    const auto watched = task(7, 1, 2);
    watched->enCollType = EnCollectionType::Tca;
    watched->lstThreshold = {{1001, true, 5, 4}};
    ASSERT_EQ(adapter->ApplyConfigOnDevice({watched}, errors), rc::Ok);
    EXPECT_EQ(adapter->ModifyConfigOnDevice(watched, EnTaskChange::Thresholds, {}), rc::Ok);
    EXPECT_TRUE(column(mib::kThresholdRowStatus).empty());
}

TEST_F(K8, RoutersHaveNoRealTimeSessions) {
    const ManagedDevice device(installation);
    EXPECT_EQ(adapter->ApplyConfigOnDevice({realTime(task(7, 1, 2), 42)}, errors), rc::Failed);
    EXPECT_EQ(errors.size(), 2u);
    EXPECT_EQ(taskNames(), "");
}

// ---- microwave: the device can only be reached through the NE manager

TEST_F(K8, MicrowaveDevicesAreReachedOverTheNeChannel) {
    installation.run("INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (100, 2);"
                     "UPDATE TDT_DEVICE_TYPE SET TDT_NAME = 'TRANSMISSION'"); // which have no address for SNMP
    const ManagedDevice device(installation);
    const auto ports = task(7, 1, 3);
    EXPECT_EQ(adapter->ApplyConfigOnDevice({ports}, errors), rc::Failed) << "it has no NE manager";
    errors.clear();
    const StandIns neManagers;
    ASSERT_EQ(adapter->ApplyConfigOnDevice({ports}, errors), rc::Ok);
    EXPECT_EQ(measured(), (std::set<std::string>{"P1", "P2", "P3"}));
    EXPECT_EQ(adapter->updateCollectionStatus(false, {ports}, errors), rc::Ok);
    EXPECT_TRUE(measured().empty());
    EXPECT_EQ(adapter->updateCollectionStatus(true, {ports}, errors), rc::Ok);
    EXPECT_EQ(measured().size(), 3u);
    EXPECT_EQ(adapter->DeleteConfigOnDevice({ports}, errors), rc::Ok);
    EXPECT_EQ(taskNames(), "");
    EXPECT_TRUE(errors.empty());
}
