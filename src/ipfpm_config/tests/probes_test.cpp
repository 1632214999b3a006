// Probes have no address. They are written through one of the devices that carry them, their SNCs.
#include "common/result_codes.h"
#include "ipfpm_config/devices/common_functions.h"
#include "messages/commands.h"
#include "messages/qpmsoam.h"
#include "running_configurator.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <gmock/gmock.h>
#include <mutex>

using namespace qPMSOAM;

namespace {

using Sncs = std::vector<std::pair<u32, int>>; // NE id, state

} // namespace

TEST(Probes, AreWrittenThroughTheFirstSncThatAccepts) {
    // The test changes the SNCs while the process is running and may ask for them, so both sides
    // take this lock. Both objects are declared before the configurator and so outlive the handler
    // that refers to them.
    std::mutex lock;
    Sncs sncs; // of the probe on the interface
    // Answers with one probe for each interface asked for. Its SNCs are those of the current case,
    // in their order, which is the order in which they are tried.
    const auto probes = [&](const QAsnGetQuibMeterInfobyIFReq& request) {
        const std::lock_guard guard(lock);
        QAsnGetQuibMeterInfobyIFRsp response;
        for (const auto& interface : request.ifLst) {
            auto& probe = response.quibMeterInfoLst.Append();
            probe.strFDN = interface.strFDN;
            probe.strESN = "AB";
            probe.poExAttrList.getOrCreate().push_back({{}, "AE_MAC", "02-00-00-00-00-0C"});
            for (const auto& [neId, state] : sncs) probe.sncLst.push_back({.neID = neId, .state = state});
        }
        return response;
    };
    RunningConfigurator configurator(Database::Sqlite, 4,
                                     {{4061, cmd::GetProbes, answers<QAsnGetQuibMeterInfobyIFReq>(probes)}});
    // NE 13 has a type without IPFPM tables and NE 14 is reached over the NE channel, so neither
    // can carry the writes for a probe. Both get the SNMP parameters of the existing device, so
    // missing parameters can't be the cause of a failure.
    configurator.installation.run(R"(
        INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DETAIL_VERSION, DEV_NAME, IP_ADDR) VALUES
            (13, 101, 'V1.0', 'without IPFPM', '127.0.0.1'), (14, 102, 'V1.0', 'over the NE channel', '127.0.0.1');
        INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (102, 2);
        INSERT INTO TDT_DEVICE_TYPE_PROTOCOL (DEV_TYPE_ID, OS_VERSION, INDICATOR_GRP_ID) VALUES (102, '.*', 7200);
        INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, TIMEOUT, RETRIES, SET_COMMUNITY, GET_COMMUNITY)
            SELECT ID, VERSION, PORT, TIMEOUT, RETRIES, SET_COMMUNITY, GET_COMMUNITY
              FROM INV_SNMP_PARA, (SELECT 13 AS ID UNION SELECT 14);
        INSERT INTO TDT_IPFPM_BASE_CONFIG_ADAPT
            (DEV_TYPE_ID, ROLE, OPERATION_TYPE, SCENE, OS_VERSION, MIB_TABLE_ID) VALUES (100, 6, 1, -1, '.*', 20);
        INSERT INTO TDT_IPFPM_SLA_PARAM (MibTableID, AttrID, AttrRole, DataType, OID, AttrKey) VALUES
            (20, 1, 1, 2, '1.3.6.1.4.1.32473.5.25.317.1', 'zxQuibEngineCfgSaveAction'),
            (20, 2, 3, 2, '1.3.6.1.4.1.32473.5.25.317.2', '');
    )");
    struct Case {
        const char* what;
        Sncs sncs;
        // The two commands can report different codes for the same SNCs, so each has its own
        // expectation.
        u32 baseConfig, measurement;
    };
    // State 1 is online. If no SNC accepts, the order matters for a base configuration: 13 online
    // and then 12 offline gives SncOffline, the reverse gives SncWithoutIpfpm. A measurement
    // reports SncWithoutIpfpm in both orders.
    const Case cases[] = {
        {"one", {{12, 1}}, 0, 0},
        {"the second one accepts", {{99, 1}, {12, 1}}, 0, 0},
        {"the first is offline", {{12, 0}, {12, 1}}, 0, 0},
        {"none is online", {{12, 0}}, rc::SncOffline, rc::SncOffline},
        {"offline counts last in a base configuration", {{13, 1}, {12, 0}}, rc::SncOffline, rc::SncWithoutIpfpm},
        {"without IPFPM", {{12, 0}, {13, 1}}, rc::SncWithoutIpfpm, rc::SncWithoutIpfpm},
        {"reached over the NE channel", {{14, 1}}, rc::SncWithoutIpfpm, rc::SncWithoutIpfpm},
        {"unknown", {{99, 1}}, rc::Failed, rc::Failed},
        {"none", {}, rc::NoSnc, rc::NoSnc},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.what);
        {
            // The lock ends with this block. If it were still held during the commands below, the
            // handler would wait for it while the test waits for the answer.
            const std::lock_guard guard(lock);
            sncs = test.sncs;
        }
        QAsnConfigIPFPMReq request;
        auto& item = request.configIPFPMReqItemLst.Append();
        item.neID = 12;
        auto& dcp = item.operatorItemLst.Append();
        dcp.iRole = int{kProbeDcp};
        dcp.iOperationType = int{kCreate};
        // The first parameter names the interface whose probe is meant. The MCP address appears
        // again in the expected set as 316.2.1.1.6.0.
        dcp.paramItemLst = {{{{}, "SFP_IF_RESID", "NE=12,PORT=1"},
                             {{}, "zxIpfpmDcpMcpId", "10.0.0.1"},
                             {{}, "zxQuibEngineCfgSaveAction", "1"}}};
        EXPECT_EQ(configurator.ask<QAsnConfigIPFPMRsp>(cmd::ConfigureIPFPM, request)
                      .resultList.front()
                      .errMsg.errorCode.asUnsigned(),
                  test.baseConfig);

        QAsnIPFPMEnablePMReq measurement{.iScenes = 1};
        measurement.enableReqItemLst.push_back({.neID = 12, .iMonitorType = 1, .iInstanceID = 1, .iLossMeasEnable = 1});
        // For a measurement the role and the interface name select the probe, in place of the
        // parameter used above.
        measurement.enableReqItemLst.front().irole = AsnInt(1);
        measurement.enableReqItemLst.front().strFDN = AsnOcts("NE=12,PORT=1");
        EXPECT_EQ(configurator.ask<QAsnIPFPMEnablePMRsp>(cmd::EnableIPFPM, measurement)
                      .resultList.front()
                      .errMsg.errorCode.asUnsigned(),
                  test.measurement);
    }
    EXPECT_THAT(setsOf(configurator.agent),
                testing::Contains("316.2.1.1.1.0=1 316.2.1.1.2.0=127.0.0.1 316.2.1.1.3.0=561 316.2.1.1.6.0=10.0.0.1 "
                                  "316.2.1.1.7.0=0 316.2.1.1.9.0=0"));
    // The index ends in 65.66, the character codes of the serial number AB. The save action has
    // the value 1 from the request, while the row with role 3 has no parameter and is written as
    // 0.
    EXPECT_THAT(setsOf(configurator.agent), testing::Contains("317.1.3.65.66=1 317.2=0"));
}

// With communities the address of the probe is appended to both of them, and with SNMPv3 it goes
// into the context name. The communities are stored encrypted, so they are decrypted, extended and
// encrypted again.
TEST(Probes, AreIdentifiedByCommunityOrContext) {
    const TestInstallation installation;
    stIPFPMDevInfo device;
    auto& para = device.stSnmpPara;
    para.iVersion = 1;
    CPMSCommonFunctions::encryptPassword("reads", para.strGetCommunity);
    CPMSCommonFunctions::encryptPassword("writes", para.strSetCommunity);
    // Without an address the call fails and changes nothing. The results below would otherwise
    // have a second suffix.
    EXPECT_EQ(CIPFPMCommonFunctions::AddMACToSNMPPara("", device), rc::NoProbeAddress);
    EXPECT_EQ(CIPFPMCommonFunctions::AddMACToSNMPPara("02-00", device), 0u);
    for (const auto& [stored, expected] :
         {std::pair(para.strGetCommunity, "reads@SFPAGENT=02-00"), {para.strSetCommunity, "writes@SFPAGENT=02-00"}}) {
        std::string plain;
        EXPECT_EQ(CPMSCommonFunctions::decryptPassword(stored, plain), 0);
        EXPECT_EQ(plain, expected);
    }
    // The set community can't be decrypted now, so the call fails. The get community must then
    // stay as it was rather than be extended alone.
    const std::string before = para.strGetCommunity;
    para.strSetCommunity = "not encrypted";
    EXPECT_NE(CIPFPMCommonFunctions::AddMACToSNMPPara("02-00", device), 0u);
    EXPECT_EQ(para.strGetCommunity, before) << "unchanged";
    // The set community is still unreadable, but this version doesn't use the communities, so the
    // call succeeds.
    para.iVersion = 3;
    EXPECT_EQ(CIPFPMCommonFunctions::AddMACToSNMPPara("02-00", device), 0u);
    EXPECT_EQ(para.strContextName, "SFPAGENT=02-00");
}
