#include "outside-services/stand_ins/stand_ins.h"

#include "asn_command/asn_command.h"
#include "dbgate/testing/installation.h"
#include "messages/asnrcgetsyncdata.h"
#include "messages/q_pms_collector_server.h"
#include "messages/qinventoryne.h"
#include "messages/qip8021agop.h"
#include "messages/qpmsoam.h"
#include "messages/topology.h"
#include "outside-services/stand_ins/trap_relay.h"
#include "snmp/testing/agent.h"
#include "snmp_qx_transport/snmp_over_qx.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_taskmgr/task.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/udp.hpp>
#include <csignal>
#include <fstream>
#include <gmock/gmock.h>

using namespace std::chrono_literals;

namespace {

class OutsideServices : public testing::Test {
protected:
    ~OutsideServices() override { ZarvoAppMgr::Destroy(); }

    template <class Response> static Response ask(CProcID process, u32 cmdCode, const AsnType& request) {
        CAsnPhyCmd command(cmdCode, request, process, 60s);
        unsigned long code = 0;
        Response response;
        EXPECT_TRUE(command.Send() && command.Receive(code, response));
        EXPECT_EQ(code, 0u);
        return response;
    }

    TestInstallation installation;
};

TEST_F(OutsideServices, AnswerFromTheInventory) {
    ChildProcess program(PM_BINARY_DIR "/bin/outside-services", {});
    ASSERT_EQ(program.readLine(), "ready");

    const auto devices =
        ask<q_PMS_Collector_Server::AsnlstRemoteDevAllInfo>({3010, 0}, 0x7E4D, qcommon::QAsnNEIDList{{12, 99}});
    ASSERT_EQ(devices.size(), 1u) << "unknown devices are skipped";
    EXPECT_EQ(devices.front().oDevBasicInfo.strDevTypeName, "Generic router");
    EXPECT_EQ(devices.front().oDevSNMPPara.iPort, 1161);

    const auto nes =
        ask<qinventoryne::QAsnGetNEInfoRsp>({126, 0}, 0x280012, qinventoryne::QAsnGetNEInfoReq{.neList = {{12}}});
    EXPECT_EQ(nes.neInfoList.front().name, "NE-12");

    program.signal(SIGTERM);
    EXPECT_EQ(program.wait(), 0);
}

TEST_F(OutsideServices, StoreChangesAndFiles) {
    const StandIns outside;
    const qip8021agmodel::QAsnEthOamGlobalInfoList enabled{{{.neID = 12, .iPmModeEnable = 1}}};
    const auto changed = ask<qip8021agop::QAsnModifyEthOamGlobalInfoRsp>(
        {126, 0}, 0xB02E79, qip8021agop::QAsnModifyEthOamGlobalInfoReq{.lstOamGlobalInfos = enabled});
    EXPECT_EQ(changed.oResult.result, 0);
    const auto modes = ask<qip8021agop::QAsnQueryEthOamGlobalInfoRsp>(
        {126, 0}, 0xB02E78, qip8021agop::QAsnQueryEthOamGlobalInfoReq{.neIDList = {{12}}});
    EXPECT_EQ(modes.lstOamGlobalInfos, enabled);

    const auto folder = installation.root / "ftp/pms/7/20260131/1015";
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "data.csv") << "1,2\n";
    ask<AsnNull>({3014, 0}, 0x7F50, ASNRCGetSyncData::AsnPMDataTransferInfo{.currentFolderName = folder.string()});
    EXPECT_FALSE(exists(folder));
    EXPECT_TRUE(exists(installation.root / "synchronised/7/20260131/1015/data.csv"));
}

TEST_F(OutsideServices, ReturnOamObjectsWithTheirAttributes) {
    installation.run(R"(INSERT INTO INV_OBJECT (OBJ_CLASS, RES_ID, DEV_ID, ATTRIBUTES) VALUES
  ('OAMFlow', 'flow1', 12, '{"name": "Flow 1", "FLOW_INSTANCE_ID": 12}'), ('OAMFlow', 'flow2', 13, '{}'),
  ('MEP', 'mep1', 12, '{"mdName": "md", "maName": "ma", "mepID": 7, "vlanID": 100, "ifName": "GE0/0/1"}'),
  ('MEP', 'mep2', 12, '{"mdName": "md", "maName": "ma", "mepID": 8, "vlanID": 100, "ifName": "GE0/0/2"}'))");
    const StandIns outside;
    const auto flows = ask<qinvPMSOAM::QAsnGetOAMResourceLstRsp>(
        {4031, 0}, 0xB00A55, qinvPMSOAM::QAsnGetOAMResourceLstReq{.filterNELst = qcommon::QAsnNEIDList{{12}}});
    ASSERT_EQ(flows.flowResourceLst.size(), 1u);
    EXPECT_EQ(flows.flowResourceLst.front().resAttr.resName, "Flow 1");
    EXPECT_THAT(flows.flowResourceLst.front().resAttr.resAttrLst,
                testing::Contains(qinvPMSOAM::QAsnOAMAttributeItem{.strKey = "FLOW_INSTANCE_ID", .strValue = "12"}));

    qPMSOAM::QAsnOAMFilterList filter;
    filter.Append() = {{{.name = "ifName", .value = "GE0/0/2"}, {.name = "ifLocal", .value = "TRUE"}}};
    const auto meps =
        ask<qPMSOAM::QAsnOAMInfoRsp>({126, 0}, 0xB02DC1, qPMSOAM::QAsnOAMInfoReq{.iNeID = 12, .oamFiltList = filter});
    ASSERT_EQ(meps.oamInfoList.size(), 1u);
    EXPECT_THAT(meps.oamInfoList.front(),
                testing::Contains(qcommon::QAsnNameAndValueString{.name = "mepID", .value = "8"}));
}

TEST_F(OutsideServices, ForwardSnmpAndTraps) {
    SnmpAgent agent;
    const std::string object = "1.3.6.1.4.1.32473.1.1";
    agent.put({Oid(object), 17});
    std::string community;
    ZARVOAESCipher::encryptEx("public", community);
    installation.run("UPDATE INV_SNMP_PARA SET GET_COMMUNITY = '" + community +
                     "', PORT = " + std::to_string(agent.port()));
    StandIns outside;
    Pdu pdu;
    pdu += Vb(Oid(object));
    CTarget target{UdpAddress("127.0.0.1")};
    target.set_timeout(6000);
    EXPECT_EQ(SnmpOverQx(12).get(pdu, target), 0);
    EXPECT_EQ(pdu.get_vb(0).get_printable_value(), std::string("17"));

    StandIns collectors({{3011, 2256}, {3012, 2256}});
    const TrapRelay relay(0);
    boost::asio::io_context context;
    boost::asio::ip::udp::socket device(context, boost::asio::ip::udp::v4());
    device.send_to(boost::asio::buffer("a trap", 6), {boost::asio::ip::address_v4::loopback(), relay.port()});
    for (int i = 0; i < 2; ++i) {
        AsnSendTrapStrc trap;
        EXPECT_TRUE(AsnDecode(trap, collectors.take(2256).body));
        EXPECT_EQ(trap.strTrapPdu, "a trap");
        EXPECT_EQ(trap.ulDevID, 12);
    }
}

} // namespace
