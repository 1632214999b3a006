// Switching measurements on and off, and the queries of planning tools.
#include "common/result_codes.h"
#include "messages/commands.h"
#include "messages/qpmsoam.h"
#include "running_configurator.h"

#include <gmock/gmock.h>

using namespace qPMSOAM;
using testing::ElementsAre;

namespace {

class Measurements : public testing::Test {
protected:
    RunningConfigurator configurator;

    // Makes the agent answer a Get of this object. The name is relative to kMib and includes the
    // index, or 0 for a single object.
    void has(const std::string& object, int value) { configurator.agent.put(Vb(Oid(kMib + object), value)); }
};

// Comparable as a whole, so that one matcher covers the values and the code of a device.
struct Load {
    u32 neId;
    int most, current;
    u32 code;
    bool operator==(const Load&) const = default;
};

} // namespace

TEST_F(Measurements, AreSwitchedAsRequested) {
    // Monitor type 1 gets a table for the delay and type 3 a table with a single object. The
    // instance ID of table 40 is not written as a value but becomes the index: instance 3 gives
    // 316.2.1.13.1.2.3. The object of table 41 is written with index 0.
    configurator.installation.run(R"(
        INSERT INTO TDT_IPFPM_PM_CONFIG_ADAPT
            (DEV_TYPE_ID, MONITOR_TYPE, SCENE, OS_VERSION, MIB_TABLE_ID, PDU_SORT_NUM) VALUES
            (100, 1, 1, '.*', 40, 2), (100, 3, 1, '.*', 41, 1);
        INSERT INTO TDT_IPFPM_SLA_PARAM (MibTableID, AttrID, VbOrderNum, AttrRole, DataType, OID, AttrKey) VALUES
            (40, 1, 1, 2, 2, '1.3.6.1.4.1.32473.5.25.316.2.1.13.1.1', 'zxIpfpmDcpInstId'),
            (40, 2, 2, 1, 2, '1.3.6.1.4.1.32473.5.25.316.2.1.13.1.2', 'DelayEnable'),
            (40, 3, 3, 1, 2, '1.3.6.1.4.1.32473.5.25.316.2.1.13.1.3', 'TimeRange'),
            (41, 1, 1, 2, 2, '1.3.6.1.4.1.32473.5.25.316.2.1.1.11',   'TimeRange');
    )");
    // The TLP 9 and the time 60 are present in each request, so a case in which they are not
    // written shows that the switch values left them out.
    const auto request = [](int sequence, int instance, int loss, int delay) {
        QAsnIPFPMEnableReqItem item{.iSeq = sequence, .neID = 12, .iMonitorType = 1, .iInstanceID = instance};
        item.iLossMeasEnable = loss;
        item.iDelayMeasEnable = delay;
        item.iForwardTlpID = AsnInt(9);
        item.iTestTime = AsnInt(60);
        return item;
    };
    struct Case {
        const char* what;
        QAsnIPFPMEnableReqItem item;
        u32 code;
        std::vector<std::string> sets;
    };
    // The copies are made before the TLP is removed from the first one, so the other three still
    // have it. All four ask for loss measurement and have 0 for delay, which gives no delay set.
    auto withoutTlp = request(1, 3, 1, 0), unknownType = withoutTlp, throughProbe = withoutTlp, single = withoutTlp;
    withoutTlp.iForwardTlpID.reset();
    unknownType.iMonitorType = 2;
    single.iMonitorType = 3;
    // The role together with the interface name sends the item through the probe on that
    // interface. The expected set is the one that a device gets directly.
    throughProbe.irole = AsnInt(1);
    throughProbe.strFDN = AsnOcts("NE=12,PORT=1");
    const Case cases[] = {
        {"both",
         request(1, 3, 1, 1),
         0,
         {"316.2.1.12.1.2.3=1 316.2.1.12.1.3.3=9", "316.2.1.13.1.2.3=1 316.2.1.13.1.3.3=60"}},
        {"only loss", withoutTlp, 0, {"316.2.1.12.1.2.3=1"}},
        {"only the switches", request(1, 3, 2, 2), 0, {"316.2.1.12.1.2.3=2", "316.2.1.13.1.2.3=2"}},
        {"through its probe", throughProbe, 0, {"316.2.1.12.1.2.3=1 316.2.1.12.1.3.3=9"}},
        {"required single object", single, 0, {"316.2.1.1.11.0=60"}},
        {"no instance", request(1, 0, 1, 1), 1, {}},
        {"unknown type", unknownType, rc::MibNotSupported, {}},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.what);
        // The agent keeps the sets of all cases, so those from before this one are cut off below
        // and the rest is compared in order.
        const std::size_t before = setsOf(configurator.agent).size();
        const QAsnIPFPMEnablePMReq message{.iScenes = 1, .enableReqItemLst = {{test.item}}};
        const auto response = configurator.ask<QAsnIPFPMEnablePMRsp>(cmd::EnableIPFPM, message);
        ASSERT_EQ(response.resultList.size(), 1u);
        EXPECT_EQ(response.resultList.front().errMsg.errorCode.asUnsigned(), test.code);
        auto sets = setsOf(configurator.agent);
        sets.erase(sets.begin(), sets.begin() + static_cast<long>(before));
        EXPECT_EQ(sets, test.sets);
    }
}

// The items are sent as 7, 2, 5 and come back as 2, 5, 7. Item 5 is for an unknown NE, so its
// failure has to be sorted in among the successes and must not affect them.
TEST_F(Measurements, ResultsAreSortedBySequenceNumber) {
    QAsnIPFPMEnablePMReq request{.iScenes = 1};
    for (const int sequence : {7, 2, 5})
        request.enableReqItemLst.push_back({.iSeq = sequence,
                                            .neID = sequence == 5 ? 99 : 12,
                                            .iMonitorType = 1,
                                            .iInstanceID = 1,
                                            .iLossMeasEnable = 1});
    std::vector<std::pair<int, u32>> results;
    for (const auto& item : configurator.ask<QAsnIPFPMEnablePMRsp>(cmd::EnableIPFPM, request).resultList)
        results.emplace_back(item.iSeq, item.errMsg.errorCode.asUnsigned());
    EXPECT_THAT(results, ElementsAre(std::pair(2, 0u), std::pair(5, u32{rc::Failed}), std::pair(7, 0u)));
}

// Only two requests, with their repetitions, are sent to a silent device, not one for each item.
TEST_F(Measurements, FailSoonOnASilentDevice) {
    // The process is started while the agent still answers, and the count is taken after that, so
    // that it covers the two commands below.
    configurator.start();
    configurator.agent.beSilent(true);
    const std::size_t before = configurator.agent.requests().size();
    QAsnIPFPMEnablePMReq request{.iScenes = 1};
    QAsnIPFPMGetTlpInfoReq interfaces;
    // Both commands get 100 items for the same NE. With one request for each item there would be
    // 200 even without repetitions, while the limit at the end is below 10 for both together.
    for (int i = 0; i < 100; ++i) {
        request.enableReqItemLst.push_back(
            {.iSeq = i, .neID = 12, .iMonitorType = 1, .iInstanceID = 1, .iLossMeasEnable = 1});
        interfaces.getTlpInfoReqItemList.push_back({.iSeq = i, .neID = 12, .strIfFDN = "NE=12,PORT=1"});
    }
    // Every item still gets its own result, also those for which nothing was sent.
    for (const auto& item : configurator.ask<QAsnIPFPMEnablePMRsp>(cmd::EnableIPFPM, request).resultList)
        EXPECT_EQ(item.errMsg.errorCode.asUnsigned(), rc::DeviceTimeout);
    for (const auto& item : configurator.ask<QAsnIPFPMGetTlpInfoRsp>(cmd::GetTlpInfo, interfaces).iResultList)
        EXPECT_EQ(item.errMsg.errorCode.asUnsigned(), rc::TlpInfoFailed);
    EXPECT_LT(configurator.agent.requests().size() - before, 10u);
}

TEST_F(Measurements, PlanningQueries) {
    // These two objects are the highest and the current number of instances, expected below as 128
    // and 5 for NE 12. An unknown NE gets zeros and a code, and doesn't spoil the answer for the
    // other one.
    has("316.1.2.1.1.0", 128);
    has("316.1.2.1.2.0", 5);
    std::vector<Load> loads;
    const QAsnIPFPMGetLoadReq loadRequest{.neIDLst = {{12, 99}}};
    for (const auto& load : configurator.ask<QAsnIPFPMGetLoadRsp>(cmd::GetIPFPMLoad, loadRequest).iResultList)
        loads.push_back(
            {load.neID.asUnsigned(), load.maxInstNum, load.currentInstNum, load.errMsg.errorCode.asUnsigned()});
    EXPECT_THAT(loads, ElementsAre(Load{12, 128, 5, 0}, Load{99, 0, 0, rc::InvalidDeviceId}));
    // The query also writes: asking for the load leaves one set on the agent.
    EXPECT_THAT(setsOf(configurator.agent), ElementsAre("316.1.1.1.1.0=1")) << "the MCP is switched on";

    // The access device uses the same agent, but has separate tables.
    configurator.installation.run(R"(
        INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME) VALUES (101, 'OLT', 'ACCESS');
        INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DETAIL_VERSION, DEV_NAME, IP_ADDR) VALUES
            (13, 101, 'V1.0', 'OLT', '127.0.0.1');
        INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, TIMEOUT, RETRIES, SET_COMMUNITY, GET_COMMUNITY)
            SELECT 13, VERSION, PORT, TIMEOUT, RETRIES, SET_COMMUNITY, GET_COMMUNITY FROM INV_SNMP_PARA;
        INSERT INTO INV_OBJECT (OBJ_CLASS, RES_ID, DEV_ID, ATTRIBUTES) VALUES
            ('FixedNetworkLTP', 'NE=13,PORT=1', 13, '{"name": "pon0", "portIndex": 1}');
    )");
    // The index of a TLP is the port index and then the VLAN, with 65535 in place of a missing
    // VLAN. On port 1, no VLAN finds 41 and VLAN 7 finds 42. VLAN 8 has no object, which gives a
    // code instead.
    has("316.2.1.15.1.2.1.65535", 41);
    has("316.2.1.15.1.2.1.7", 42);
    // The access device has a longer index: port 1, VLAN 7, then ONU 3, type 4 and ONU port 5 from
    // the attributes below.
    has("316.2.1.17.1.2.1.7.3.4.5", 43);
    const qcommon::QAsnNVSList onu{{{{}, "ONUID", "3"}, {{}, "ONUTYPE", "4"}, {{}, "ONUPORTID", "5"}}};
    QAsnIPFPMGetTlpInfoReq interfaces;
    // A reference, so what is added further down extends the same request.
    auto& items = interfaces.getTlpInfoReqItemList;
    items.push_back({.iSeq = 1, .neID = 12, .strIfFDN = "NE=12,PORT=1"});
    items.push_back({.iSeq = 2, .neID = 12, .strIfFDN = "NE=12,PORT=1", .strVlanId = AsnOcts("7")});
    items.push_back({.iSeq = 3, .neID = 12, .strIfFDN = "NE=12,PORT=1", .strVlanId = AsnOcts("8")});
    // This port isn't in the inventory, so there is no index to ask for. That is a different code
    // from an index for which the device has no object.
    items.push_back({.iSeq = 4, .neID = 12, .strIfFDN = "NE=12,PORT=2"});
    items.push_back(
        {.iSeq = 5, .neID = 13, .strIfFDN = "NE=13,PORT=1", .strVlanId = AsnOcts("7"), .extendAttrList = onu});
    // The same interface as in item 5 but without the ONU attributes, so that its index can't be
    // completed.
    items.push_back({.iSeq = 6, .neID = 13, .strIfFDN = "NE=13,PORT=1", .strVlanId = AsnOcts("7")});
    std::vector<std::pair<int, u32>> tlps; // or the code
    for (const auto& tlp : configurator.ask<QAsnIPFPMGetTlpInfoRsp>(cmd::GetTlpInfo, interfaces).iResultList)
        tlps.emplace_back(tlp.iSeq, tlp.errMsg.errorCode != 0 ? tlp.errMsg.errorCode.asUnsigned() : u32(tlp.iTlpID));
    EXPECT_THAT(tlps, ElementsAre(std::pair(1, 41u), std::pair(2, 42u), std::pair(3, u32{rc::TlpInfoFailed}),
                                  std::pair(4, u32{rc::NoInterfaceIndex}), std::pair(5, 43u),
                                  std::pair(6, u32{rc::NoInterfaceIndex})));

    // The new sequence numbers start at 7, so item 1 remains the first result and has to keep its
    // TLP 41 however the lookup of the names is divided.
    for (int i = 0; i < 2000; ++i) // more than fit into one request to the NE manager
        items.push_back({.iSeq = 7 + i,
                         .neID = 12,
                         .strIfFDN = "NE=12,VR=0,RACK=1,SHELF=1,SLOT=4,PORT=" + std::to_string(i) + ",SUBIF=1"});
    EXPECT_EQ(configurator.ask<QAsnIPFPMGetTlpInfoRsp>(cmd::GetTlpInfo, interfaces).iResultList.front().iTlpID, 41);

    // The TLP ID is the index. ID 8 is in the table of NE 12 with 1 and in that of the access
    // device NE 13 with 2, so the values tell which table was read, although both devices share
    // the agent.
    has("316.2.1.14.1.2.8", 1);
    has("316.2.1.18.1.2.8", 2);
    // Each item has the sequence number, the NE and the TLP ID. ID 9 is in no table and NE 99
    // isn't in the inventory, which gives two different codes.
    const QAsnIPFPMCheckTlpIdUsedReq ids{
        .checkTlpIdUsedReqItemList = {{{{}, 1, 12, 8}, {{}, 2, 13, 8}, {{}, 3, 12, 9}, {{}, 4, 99, 8}}}};
    std::vector<std::pair<int, u32>> used;
    for (const auto& id : configurator.ask<QAsnIPFPMCheckTlpIdUsedRsp>(cmd::CheckTlpIdUsed, ids).iResultList)
        used.emplace_back(id.iSeq, id.errMsg.errorCode != 0 ? id.errMsg.errorCode.asUnsigned() : u32(id.iTlpIdUsed));
    EXPECT_THAT(used, ElementsAre(std::pair(1, 1u), std::pair(2, 2u), std::pair(3, u32{rc::TlpIdFailed}),
                                  std::pair(4, u32{rc::InvalidDeviceId})));
}
