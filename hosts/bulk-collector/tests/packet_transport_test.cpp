// Packet-transport devices, controlled through the collector: thresholds of their templates, and real-time sessions.
#include "adapters/bulk_file/testing/managed_device.h"
#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "bulk_collector_fixture.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "messages/realtimeperformance.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "pm_common/texts.h"
#include "snmp/codec.h"
#include "snmp/session.h"
#include "snmp_qx_transport/qsnmpoverqx.h"

namespace {

// Sends commands to the collector and then reads the device's own SNMP columns, to see which
// tasks, thresholds and periods it was given. The constructor stores threshold template 2 and a
// file that maps the device's indicator numbers to the collector's. Tests edit the template in the
// database, send a command and compare the text from onDevice, which uses the device's numbers. A
// port can have a data collection and a threshold collection at once, and thresholdsOf derives the
// second from the first. What the collector reads at its start has to be written before start().
class PacketTransportCollector : public BulkCollector {
protected:
    PacketTransportCollector() {
        installation.run(R"(
            INSERT INTO PMS_CONFIG VALUES ('PM', 'HOST_IP', '10.1.2.3');
            UPDATE TDT_DEVICE_TYPE SET IS_QLT5400 = 1 WHERE DEV_TYPE_ID = 7000;
            UPDATE INV_DEVICE SET DEV_TYPE_ID = 7000;
            INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE) VALUES (2, 100, 1);
            INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID)
                VALUES (2, 100, 7, 1001))");
        // This is the starting state of the template: one upper level of 80 for indicator 1001,
        // which the device shows as 7.1=80.
        setThreshold(1001, 1, 80);
        const auto folder = installation.root / "etc/oss_cfg/pms/qzw/revadi/conf";
        std::filesystem::create_directories(folder);
        // Maps the device's numbers 7 and 8 to indicators 1001 and 1002, so the tests expect cells
        // that begin with 7 or 8. The folder must exist first, since a stream doesn't create it.
        // The temporary stream closes at the end of the statement, so the file is complete before
        // a collector starts.
        std::ofstream(folder / "IndicatorCfg.xml")
            << R"(<C><CFG IndID="7" Value="1001"/><CFG IndID="8" Value="1002"/></C>)";
        device.emplace(installation, "--read nobody --write public");
        storeCommunity();
    }
    // Replaces a level instead of adding one, because the old row is deleted first. isHigh is used
    // for both SEQUENCE and HIGH_OR_LOW, so an indicator gets at most one upper level (1) and one
    // lower level (0) this way. For example, (1001, 1, 85) replaces the 80 from the constructor
    // and leaves a lower level alone. A second upper level needs its own statement.
    void setThreshold(int indicator, int isHigh, int value) const {
        const std::string row = " PMS_TEMPLATE_THRESHOLD (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, "
                                "INDICATOR_ID, SEQUENCE, HIGH_OR_LOW, TRIGGER_VALUE, CLEAR_VALUE, ALARM_LEVEL) VALUES ";
        installation.run("DELETE FROM PMS_TEMPLATE_THRESHOLD WHERE INDICATOR_ID = " + std::to_string(indicator) +
                         " AND SEQUENCE = " + std::to_string(isHigh) + "; INSERT INTO" + row + "(2, 100, 7, " +
                         std::to_string(indicator) + ", " + std::to_string(isHigh) + ", " + std::to_string(isHigh) +
                         ", " + std::to_string(value) + ", 0, 1)");
    }
    // Has both communities, because the tests also write to the device, to destroy a task behind
    // the collector's back.
    CTarget target() const {
        CTarget target(UdpAddress("127.0.0.1", device->port));
        target.set_readcommunity("public");
        target.set_writecommunity("public");
        return target;
    }
    // A column's cells: what follows the task's name in the index, and the value.
    std::string onDevice(const MibObject& column) const {
        int status = 0;
        Snmp session(status);
        std::string cells;
        // Walks the column with get-next until an answer lies outside it or a request fails, and
        // returns the cells found up to then.
        for (Oid next(column.oid);;) {
            Pdu pdu;
            pdu += Vb(next);
            if (session.get_next(pdu, target()) != 0) return cells;
            const Vb& cell = pdu.get_vb(0);
            next = cell.get_oid();
            const std::string oid = next.get_printable();
            if (!oid.starts_with(std::string(column) + '.')) return cells;
            // Cuts the index down to what identifies a threshold: in an OID that ends in .12.7.1,
            // the match begins at the dot before 12, and 4 characters further on "7.1" is left. A
            // pattern that isn't found gives npos, the largest value, so min picks the other one.
            // If neither is found, as with the columns of tasks, only the value is added.
            const auto object = oid.find(".12.7"), other = oid.find(".12.8");
            if (const auto at = std::min(object, other); at != std::string::npos) cells += oid.substr(at + 4) + '=';
            cells += cell.get_printable_value() + ' ';
        }
    }
    // Turns the data collection of a port into one for thresholds: it has type 1 and names
    // template 2 in place of a data template. The port stays the same, so both kinds can be
    // created side by side.
    static QAsnCollectionConfig thresholdsOf(int port) {
        QAsnCollectionConfig config = collection(port);
        config.collectionIndex.collectionType = 1;
        config.dataTemplateInfo.reset();
        config.tcaTemplateInfo.getOrCreate().templateID = 2;
        return config;
    }

    std::optional<ManagedDevice> device;
};
INSTANTIATE_TEST_SUITE_P(Databases, PacketTransportCollector, bothDatabases, databaseName);

} // namespace

TEST_P(PacketTransportCollector, ChecksThresholdsOfTheTemplate) {
    start();
    const auto created = server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({collection(1), thresholdsOf(1)}));
    ASSERT_EQ(created.response.result.asUnsigned(), 0u) << toString(created);
    // 7 is the device's number for indicator 1001, and the 1 after it stands for the upper level.
    // The lower level has a 2, as seen below.
    EXPECT_EQ(onDevice(bulk_statistics::kThresholdFirstLow), "7.1=80 ");

    QAsnModifyCollectionReq change;
    change.modifyCollectionLst.push_back(thresholdsOf(1));
    change.operationList.push_back(0);
    change.tcaTemplateInfo.getOrCreate().templateID = 2;
    // Sends the same modification each time. The template's number doesn't change, only its rows
    // in the database do, so the collector has to read them again and bring the device into line.
    const auto changed = [&] {
        server.ask<QAsnModifyCollectionRsp>(kModify, change);
        return onDevice(bulk_statistics::kThresholdFirstLow);
    };
    setThreshold(1001, 1, 85);
    setThreshold(1001, 0, 5);
    EXPECT_EQ(changed(), "7.1=85 7.2=5 ");
    installation.run("INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, "
                     "INDICATOR_ID) VALUES (2, 100, 7, 1002)");
    // The device knows indicator 1002 as 8, hence 8.1=9.
    setThreshold(1002, 1, 9);
    EXPECT_EQ(changed(), "7.1=85 7.2=5 8.1=9 ");
    // A level that is gone from the template must also disappear from the device, while the others
    // stay.
    installation.run("DELETE FROM PMS_TEMPLATE_THRESHOLD WHERE INDICATOR_ID = 1001 AND HIGH_OR_LOW = 0");
    EXPECT_EQ(changed(), "7.1=85 8.1=9 ");
    end(SIGTERM); // while no collector runs
    // The device still has 7.1=85 and 8.1=9 from the last run. The new process has to change the
    // first and remove the second, although it saw neither edit being made.
    setThreshold(1001, 1, 90);
    installation.run("DELETE FROM PMS_TEMPLATE_INDICATOR WHERE MONITOR_TMPL_ID = 2 AND INDICATOR_ID = 1002; "
                     "DELETE FROM PMS_TEMPLATE_THRESHOLD WHERE INDICATOR_ID = 1002");
    start();
    EXPECT_EQ(changed(), "7.1=90 ");
    // Adds a second upper level of 95 with SEQUENCE 2. The device keeps the 90 of the first one,
    // both while this row exists and after it is deleted.
    installation.run("INSERT INTO PMS_TEMPLATE_THRESHOLD (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, "
                     "INDICATOR_ID, SEQUENCE, HIGH_OR_LOW, TRIGGER_VALUE, CLEAR_VALUE, ALARM_LEVEL) VALUES "
                     "(2, 100, 7, 1001, 2, 1, 95, 0, 2)");
    EXPECT_EQ(changed(), "7.1=90 ") << "devices have one upper level";
    installation.run("DELETE FROM PMS_TEMPLATE_THRESHOLD WHERE SEQUENCE = 2");
    EXPECT_EQ(changed(), "7.1=90 ");
    installation.run("INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, "
                     "INDICATOR_ID) VALUES (2, 100, 7, 1002)");
    setThreshold(1002, 1, 9);
    EXPECT_EQ(changed(), "7.1=90 8.1=9 ");
    end(SIGTERM);
    installation.run("UPDATE TDT_DEVICE_TYPE_INDICATOR SET OS_VERSION = 'other' WHERE INDICATOR_ID = 1001");
    start(); // the device's new version doesn't support 1001 any more
    // Indicator 1001 leaves the template only after the device's version has stopped supporting
    // it. Its threshold must be removed from the device all the same, which leaves 8.1=9.
    installation.run("DELETE FROM PMS_TEMPLATE_INDICATOR WHERE MONITOR_TMPL_ID = 2 AND INDICATOR_ID = 1001; "
                     "DELETE FROM PMS_TEMPLATE_THRESHOLD WHERE INDICATOR_ID = 1001");
    EXPECT_EQ(changed(), "8.1=9 ");
    server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({thresholdsOf(1)}));
    // Deleting the threshold collection clears its thresholds but must not touch the data task of
    // the same port, the one of type 6.
    EXPECT_EQ(onDevice(bulk_statistics::kThresholdFirstLow), "");
    EXPECT_EQ(onDevice(bulk_statistics::kTaskType), "6 ") << "data are still collected";
    end(SIGTERM);
}

// Groups of one resource type share the task of a threshold template.
TEST_P(PacketTransportCollector, RestoresALostTaskWithTheThresholdsOfAllGroups) {
    // Moves indicator 1002 to a new group 8 of the same resource type, and gives template 2 a
    // threshold of 9 for it. The template now draws on two groups: 80 for 1001 from group 7, and 9
    // for 1002 from group 8.
    installation.run(R"(
        INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES (8, 100, 'Errors');
        UPDATE TDT_DEVICE_TYPE_INDICATOR SET INDICATOR_GRP_ID = 8 WHERE INDICATOR_ID = 1002;
        UPDATE TDT_INDICATOR SET INDICATOR_GRP_ID = 8 WHERE INDICATOR_ID = 1002;
        INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, INDICATOR_GRP_ID, HOST_OBJ_TYPE_ID, TRANSFER_INTERVAL, PROTOCOL_TYPE)
            VALUES (7000, 8, 12, 15, 3);
        INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID)
            VALUES (2, 100, 8, 1002);
        INSERT INTO PMS_TEMPLATE_THRESHOLD (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID, SEQUENCE,
            HIGH_OR_LOW, TRIGGER_VALUE, CLEAR_VALUE, ALARM_LEVEL) VALUES (2, 100, 8, 1002, 1, 1, 9, 0, 1))");
    const auto errors = [](int port) {
        QAsnCollectionConfig config = thresholdsOf(port);
        config.collectionIndex.indiGrpID = 8;
        return config;
    };
    start();
    server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({thresholdsOf(1), errors(2)}));
    EXPECT_EQ(onDevice(bulk_statistics::kThresholdFirstLow), "7.1=80 8.1=9 ");
    // Destroys the shared task directly on the device, so the collector doesn't know of the loss,
    // and then creates one more collection. That command names a single group, but the restored
    // task must have the thresholds of both.
    const auto loseAndCreate = [&](const QAsnCollectionConfig& config) {
        int status = 0;
        Snmp session(status);
        Pdu reset;
        // The index of the task's row is made from its name, so this has to match the name that
        // the collector gives to the task of template 2.
        const std::string task = CPMSCommonFunctions::EncodeAscii("n123_g15_i100_t2");
        reset += Vb(Oid(std::string(bulk_statistics::kTaskRowStatus) + '.' + task), std::int32_t(kDestroy));
        EXPECT_EQ(session.set(reset, target()), 0);
        // Proves that the task is really gone. Otherwise the comparison after the creation could
        // succeed without anything being restored.
        EXPECT_EQ(onDevice(bulk_statistics::kThresholdFirstLow), "");
        server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({config}));
        return onDevice(bulk_statistics::kThresholdFirstLow);
    };
    EXPECT_EQ(loseAndCreate(errors(3)), "7.1=80 8.1=9 ");
    EXPECT_EQ(loseAndCreate(thresholdsOf(2)), "7.1=80 8.1=9 ") << "the other group has this port already";
    // Port 1 in group 7 and port 2 in group 8 came first, then port 3 in group 8 and port 2 in
    // group 7, which makes 4. Losing the task on the device removes no collection.
    EXPECT_EQ(rows(), "4");
    end(SIGTERM);
}

TEST_P(PacketTransportCollector, ServesRealTimeSessions) {
    // Has to be written before the start. It concerns the silent device below, which never
    // answers.
    std::ofstream(installation.root / "etc/oss_cfg/pms/common/vivarevevadu/conf/pm_bulk_engine.cfg")
        << "POLL_TIMEOUT_SECOND = 1";
    start();
    server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({collection(1)}));
    // Takes the request by value, because it adds the session's number to each collection. Returns
    // the error codes by object name, and an empty map means that all were accepted.
    const auto begin = [&](QAsnCreateCollectionReq session) {
        for (QAsnCollectionConfig& config : session.collectionList)
            config.collectionIndex.extAttrList.getOrCreate().push_back({{}, "CLIENT_SESSION_ID", "42"});
        const auto begun = server.ask<QAsnCreateCollectionExRsp>(cmd::StartBulkRTP, session);
        std::map<std::string, u32> failed;
        if (begun.response.errList)
            for (const auto& error : *begun.response.errList) failed[*error.objName] = error.errCode.asUnsigned();
        // One failure is enough for NoneSucceeded: the second call below expects it although port
        // 1 of device 12 is not in the error list. Only that list tells which collections failed.
        EXPECT_EQ(begun.response.result.asUnsigned(), failed.empty() ? u32{rc::Ok} : rc::NoneSucceeded);
        return failed;
    };
    using Failed = std::map<std::string, u32>;
    EXPECT_EQ(begin(creation({collection(1), collection(2)})), Failed{});
    // The session has a task of its own, named after its number 42, next to the periodic one. It
    // is not stored as a collection, so the count of rows stays 1.
    EXPECT_EQ(onDevice(bulk_statistics::kTaskName), "rtp_42 n123_g15_i100_t6 ");
    EXPECT_EQ(rows(), "1");
    // Device 13 is in the inventory, but nothing is started at its address, so it is reported as
    // offline. Device 99 is not added to the inventory and gets the general error.
    installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) "
                     "VALUES (13, 7000, 1, 'silent', '127.0.0.13'); "
                     "INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT) VALUES (13, 1, 1161)");
    EXPECT_EQ(begin(creation({collection(1), collection(1, true, 13), collection(1, true, 99)})),
              (Failed{{port(1, 13), rc::DeviceOffline}, {port(1, 99), rc::Failed}}));

    RealTimePerformance::AsnUpdateRTPStatusReqLst ended;
    // The same number as the CLIENT_SESSION_ID above. Afterwards only the periodic task, of type
    // 6, may be left.
    ended.Append().requestID = 42;
    ended.front().lstProcInfo.Append().neID = 12;
    server.ask<RealTimePerformance::AsnUpdateRTPStatusResponse>(cmd::StopBulkRTP, ended);
    EXPECT_EQ(onDevice(bulk_statistics::kTaskType), "6 ");
    end(SIGTERM);
}

TEST_P(PacketTransportCollector, AppliesANewCustomPeriod) {
    start();
    server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({collection(1), thresholdsOf(1)}));
    Pms_Server_Collector::AsnSetPmsCustPeriodInfo longer;
    // Raises the period of device 12 from 15 to 30 minutes, for its data and its thresholds alike.
    longer.lstCustPeriod.push_back({.neID = 12, .iPeriodId = 2, .iOldPeriodValue = 15, .iNewPeriodValue = 30});
    server.tell(cmd::SetCustomPeriod, longer);
    // tell doesn't wait for an answer. The collector reports the end of the change in a message of
    // its own, so whatever arrives before that one is skipped.
    ZarvoCmdMSG answer;
    while (answer.header.cmdCode != cmd::CustomPeriodSet) answer = server.nextRequest();
    EXPECT_EQ(answer.header.dstTaskMgrId, 5);
    const std::string tasks = onDevice(bulk_statistics::kTaskName);
    // The period is part of a task's name, so g15 has become g30 and no task with the old name may
    // be left.
    EXPECT_EQ(tasks, "n123_g30_i100_t2 n123_g30_i100_t6 ");
    // 30 minutes are 1800 seconds. There are two tasks but only one cell in this column.
    EXPECT_EQ(onDevice(bulk_statistics::kTaskPeriod), "1800 ");
    EXPECT_EQ(onDevice(bulk_statistics::kThresholdFirstLow), "7.1=80 ");
    end(SIGTERM);
    start();
    auto data = collection(1), thresholds = thresholdsOf(1);
    // The period belongs to a collection's index, so after the change the collections can only be
    // addressed with 30. That the deletion finds them after a restart shows that the new period
    // was stored.
    data.collectionIndex.period = thresholds.collectionIndex.period = 30;
    server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({data, thresholds}));
    EXPECT_EQ(onDevice(bulk_statistics::kTaskName), "");
    EXPECT_EQ(rows(), "0");
    end(SIGTERM);
}

// Microwave devices can only be reached through their NE manager.
TEST_P(PacketTransportCollector, ReachesMicrowaveDevicesThroughTheirManager) {
    installation.run(R"(
        UPDATE TDT_DEVICE_TYPE SET IS_QLT5400 = 0;
        INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (7000, 2);
        UPDATE PMS_ADAPTER SET COLLECTOR_TYPE = 7 WHERE DEV_TYPE_ID = 7000;
        UPDATE TDT_BULK_DEV_ATTR SET COLLECTOR_TYPE = 7 WHERE DEV_TYPE_ID = 7000;
        UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 7 WHERE DEV_TYPE_ID = 7000)");
    // Is given a function that returns the device's target, and must exist before the collector
    // starts. onDevice still asks the device directly, so the checks don't depend on the manager.
    const StandIns neManager({exchangesSnmp([this] { return target(); })});
    start();
    const auto created = server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({collection(1)}));
    EXPECT_EQ(created.response.result.asUnsigned(), 0u) << toString(created);
    EXPECT_EQ(onDevice(bulk_statistics::kTaskName), "n123_g15_i100_t0 ");
    // A resource row exists only while the port is measured: suspending removes it and resuming
    // brings it back.
    const auto isMeasured = [&] { return !onDevice(bulk_statistics::kResourceRowStatus).empty(); };
    EXPECT_TRUE(isMeasured());
    server.ask<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {indexOf(1)}));
    EXPECT_FALSE(isMeasured());
    server.ask<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(1, {indexOf(1)}));
    EXPECT_TRUE(isMeasured());
    server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({collection(1)}));
    EXPECT_EQ(onDevice(bulk_statistics::kTaskName), "");
    end(SIGTERM);
}
