// Thresholds on the device, together with data that is collected.
#include "collection_requests.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "messages/qpmsreschange.h"
#include "messages/topology.h"
#include "pm_common/settings.h"
#include "running_collector.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"

#include <fstream>
#include <thread>

using namespace requests;
using namespace std::chrono_literals;

namespace {

// The device monitors indicator 1107 itself, and could monitor 1108.
constexpr const char* kConfiguration = R"(
    INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME, GRP_TYPE) VALUES (17, 100, 'Errors', 0);
    INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, FORMULA, VALUE_TYPE, COLUMN_NAME) VALUES
        (1107, 17, 'in', '1.3.6.1.2.1.2.2.1.14.<INDEX>@', 2, 'I1107'),
        (1108, 17, 'out', '1.3.6.1.2.1.2.2.1.20.<INDEX>@', 2, 'I1108');
    INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA,
                                           TCA_VALUE_OID_1, TCA_ROW_OID_1)
        SELECT 100, INDICATOR_ID, 1, 17, FORMULA, '1.3.6.1.4.1.99.' || INDICATOR_ID || '.1.<INDEX>',
               '1.3.6.1.4.1.99.' || INDICATOR_ID || '.2.<INDEX>' FROM TDT_INDICATOR WHERE INDICATOR_GRP_ID = 17;
    INSERT INTO TDT_MIB_OID (OID) VALUES ('1.3.6.1.2.1.2.2.1.14.<INDEX>@'), ('1.3.6.1.2.1.2.2.1.20.<INDEX>@');
    INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) VALUES
        (15, 100, 0, 'errors'), (16, 100, 1, 'too many errors');
    INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID) VALUES
        (15, 100, 17, 1107), (15, 100, 17, 1108);
    INSERT INTO PMS_TEMPLATE_THRESHOLD (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID, SEQUENCE,
                                        TRIGGER_VALUE, CLEAR_VALUE, ALARM_LEVEL) VALUES (16, 100, 17, 1107, 1, 9, 8, 1);
)";

class Thresholds : public testing::Test {
protected:
    Thresholds() {
        static const bool isConfigured = (collector.installation.run(kConfiguration), true);
        EXPECT_TRUE(isConfigured);
    }
    static QAsnCollectionConfig data(int number) {
        QAsnCollectionConfig config = collection(number);
        config.collectionIndex.indiGrpID = 17;
        config.dataTemplateInfo->templateID = 15;
        return config;
    }
    static QAsnCollectionConfig thresholds(int number) {
        QAsnCollectionConfig config = data(number);
        config.collectionIndex.collectionType = 1;
        config.dataTemplateInfo.reset();
        config.tcaTemplateInfo.getOrCreate().templateID = 16;
        return config;
    }
    void create(std::initializer_list<QAsnCollectionConfig> configs) {
        EXPECT_EQ(collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation(configs)).response.result, 0);
    }
    void remove(std::initializer_list<QAsnCollectionConfig> configs) {
        EXPECT_EQ(collector.server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion(configs)).response.result, 0);
    }
    std::string row(int indicator, const std::string& mibIndex) { // its status on the device
        return collector.agent.at(Oid("1.3.6.1.4.1.99." + std::to_string(indicator) + ".2." + mibIndex))
            .get_printable_value();
    }
    bool isPolled(const std::string& mibIndex) {
        const std::size_t before = collector.agent.requests().size();
        for (int periods = 0; periods < 3; ++periods) {
            collector.clock.moveTo(collector.clock.now().As_tm().tm_min / 15 * 15 + 15, 1);
            const auto isAsked = [&] {
                const auto requests = collector.agent.requests();
                for (std::size_t i = before; i < requests.size(); ++i)
                    for (const Vb& binding : requests[i])
                        if (binding.get_printable_oid() == "1.3.6.1.2.1.2.2.1.14." + mibIndex) return true;
                return false;
            };
            if (eventually(isAsked, 2s)) return true;
        }
        return false;
    }

    RunningCollector& collector = RunningCollector::instance();
};

} // namespace

TEST_F(Thresholds, DataCanBeDeletedAndCreatedAgain) {
    create({data(121), thresholds(121)});
    EXPECT_TRUE(eventually([&] { return row(1107, "121") == "4"; }));
    EXPECT_EQ(row(1108, "121"), "") << "no template has a limit for it";
    collector.agent.answerAfter(50ms); // thresholds are still being written when the data collection is created again
    remove({data(121)});
    create({data(121)});
    EXPECT_TRUE(isPolled("121"));
    collector.agent.answerAfter({});
    remove({data(121), thresholds(121)});
}

TEST_F(Thresholds, ATestFailsIfTheDeviceRefusesThem) {
    collector.agent.onSet = [](const Pdu&) { return 10; }; // wrongValue
    collector.server.tell(kTest, creation({thresholds(125)}));
    Pms_Server_Collector::AsnTestMonitorCollectionRsp result;
    EXPECT_TRUE(AsnDecode(result, collector.server.nextRequest().body));
    EXPECT_NE(result.pmTestData.testResult.errorCode, 0);
    collector.agent.onSet = nullptr;
}

// Two ports exchange their indexes, and a third one gets an index that was not used.
TEST_F(Thresholds, FollowTheirPorts) {
    create({thresholds(121), thresholds(122), thresholds(123)});
    EXPECT_TRUE(eventually([&] { return row(1107, "123") == "4"; }));
    qPMSResChange::QAsnMibIndexChangedRpt moved;
    for (const auto& [number, mibIndex] : {std::pair{121, "122"}, std::pair{122, "121"}, std::pair{123, "124"}}) {
        auto& resource = moved.changedResMibIndexPairList.Append();
        resource.resID.strFDN = port(number);
        resource.newMibIndex = mibIndex;
    }
    EXPECT_EQ(collector.server.ask<qcommon::QAsnErrInfoReturn>(cmd::MibIndexesChanged, moved).result, 0);
    EXPECT_TRUE(eventually([&] { return row(1107, "124") == "4" && row(1107, "123") == "6"; }));
    EXPECT_EQ(row(1107, "121") + row(1107, "122"), "44");
    remove({thresholds(121), thresholds(122), thresholds(123)});
}

// Collections of the remote PM system whose group is also collected here.
TEST_F(Thresholds, OfTheRemotePmSystemCanBeSuspended) {
    std::ofstream(collector.installation.root / "remote.cfg") << "QORVANE_INDIGROUP_COLLECT_IN_T4100 = 17\n";
    ASSERT_TRUE(CResourceFileManager::getInstance()->addResourceFile(collector.installation.root / "remote.cfg"));
    QAsnCollectionConfig created = thresholds(121);
    created.collectionExtAttrList.getOrCreate().push_back({{}, "IS_QDVS_INSTANCE", "TRUE"});
    create({created});
    QAsnCollectionConfig marked = thresholds(121);
    marked.collectionIndex.extAttrList.getOrCreate().push_back({{}, "IS_QDVS_INSTANCE", "TRUE"});
    const auto changed =
        collector.server.ask<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {marked.collectionIndex}));
    EXPECT_EQ(changed.response.result, 0);
    EXPECT_EQ(collector.installation.value("SELECT MONITOR_STATUS FROM PMS_COLLECTION"), "23");
    remove({marked});
}
