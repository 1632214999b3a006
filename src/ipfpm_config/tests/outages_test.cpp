// After an outage, or when a setting was corrected, the process works again without a restart.
#include "common/result_codes.h"
#include "dbgate/testing/postgresql_server.h"
#include "ipfpm_config/records.h"
#include "messages/commands.h"
#include "messages/qpmsoam.h"
#include "running_configurator.h"
#include "snmp/testing/snmpd.h"

#include <gmock/gmock.h>

#include <future>

using namespace qPMSOAM;
using testing::HasSubstr;

namespace {

// Creates MCP 5 on NE 12 and returns the code of the result. A response without results gives ~0u,
// so that it can't be taken for success.
u32 createMcp(RunningConfigurator& configurator) {
    QAsnConfigIPFPMReq request;
    auto& item = request.configIPFPMReqItemLst.Append();
    item.neID = 12;
    auto& mcp = item.operatorItemLst.Append();
    mcp.iRole = int{kMcp};
    mcp.iOperationType = int{kCreate};
    mcp.paramItemLst.push_back({{}, "zxIpfpmMcpInstId", "5"});
    const auto response = configurator.ask<QAsnConfigIPFPMRsp>(cmd::ConfigureIPFPM, request);
    return response.resultList.empty() ? ~0u : response.resultList.front().errMsg.errorCode.asUnsigned();
}

} // namespace

TEST(Outages, DatabaseUnavailableAtStart) {
    RunningConfigurator configurator(Database::Postgresql);
    // Stopped before the first command, so the process has not yet had an answer from this
    // database on behalf of a command.
    PostgresqlServer::instance().stop();
    EXPECT_EQ(createMcp(configurator), rc::InvalidDeviceId);
    PostgresqlServer::instance().start();
    // The command is repeated until the process has found the database again. The set checked next
    // has the MCP instance 5 as its index.
    EXPECT_TRUE(eventually([&] { return createMcp(configurator) == 0; }));
    EXPECT_THAT(setsOf(configurator.agent), testing::Contains("316.1.1.8.1.2.5=4"));
}

TEST(Outages, DatabaseFailsDuringFlowDetection) {
    RunningConfigurator configurator(Database::Postgresql);
    // One interface is on the device itself and one on a probe, so both ways of writing have to be
    // ended while the database is away.
    QAsnDetectFlowInfobyIFReq request{.innerSrcAddr = "192.0.2.1", .innerDstAddr = "192.0.2.2"};
    request.lstIFAttrInfo.push_back({.neID = 12, .ifFDN = "NE=12,PORT=1"});
    auto& withProbe = request.lstIFAttrInfo.Append();
    withProbe.neID = 12;
    withProbe.ifFDN = "NE=12,PORT=2";
    withProbe.poExAttrList.getOrCreate().push_back({{}, "IS_QUIB_METER", "1"});
    configurator.installation.run("INSERT INTO INV_OBJECT (OBJ_CLASS, RES_ID, DEV_ID, ATTRIBUTES) VALUES "
                                  "('FixedNetworkLTP', 'NE=12,PORT=2', 12, '{\"name\": \"eth2\", \"portIndex\": 2}')");
    configurator.start();
    auto flow = std::async(std::launch::async,
                           [&] { return configurator.ask<QAsnDetectFlowInfobyIFRsp>(cmd::DetectFlows, request); });
    // Both starts have to be on the agent before the database stops, or the command would fail
    // while still looking up its interfaces.
    ASSERT_TRUE(eventually([&] { return setsOf(configurator.agent).size() == 2; }));
    PostgresqlServer::instance().stop();
    // The agent has no results, so the detection runs into its time limit. The answer is awaited
    // before the database is started again and therefore can't depend on it.
    EXPECT_EQ(flow.get().errMsg.errorCode.asUnsigned(), rc::FlowTimeout);
    PostgresqlServer::instance().start();
    const auto begins = HasSubstr("=4 "), ends = HasSubstr("=6");
    // The two starts are followed by two ends. No backward direction follows, as the forward one
    // failed.
    EXPECT_THAT(setsOf(configurator.agent), testing::ElementsAre(begins, begins, ends, ends));
}

TEST(Outages, WrongSnmpv3UserIsCorrected) {
    RunningConfigurator configurator;
    const auto script = configurator.installation.root / "takes-all";
    // The agent calls this script for the whole subtree, and its exit code 0 accepts each set. The
    // stream is a temporary, so the file is closed before the agent starts.
    std::ofstream(script) << "exit 0\n";
    const std::string users = "createUser op SHA authpass1 AES privpass1\nrwuser op priv\n"
                              "createUser open\nrwuser open noauth\n"
                              "pass -p 10 .1.3.6.1.4.1.32473.5.25 /bin/sh " +
                              script.string() + "\n";
    Snmpd agent(users);
    // Everything but the user name is right, so the first failure is due to the name alone. The
    // passwords are put into the table in their stored form.
    configurator.installation.run(
        "UPDATE INV_SNMP_PARA SET VERSION = 3, TIMEOUT = 2, PORT = " + std::to_string(agent.port()) +
        ", USER_NAME = 'nobody', AUTH_PROTOCOL = 3, AUTH_PWD = '" + configurator.stored("authpass1") +
        "', PRIV_PROTOCOL = 4, PRIV_PWD = '" + configurator.stored("privpass1") + "'");
    EXPECT_EQ(createMcp(configurator), rc::McpFailed);
    // Corrected in the database while the process runs, so the next command has to use the new row
    // rather than what it read before.
    configurator.installation.run("UPDATE INV_SNMP_PARA SET USER_NAME = 'op'");
    EXPECT_EQ(createMcp(configurator), 0u);
    // SNMPv3 keys are derived for one engine ID, so those made for the previous agent don't fit
    // the new one and the engine has to be discovered again.
    agent.restartAsNew(users);
    EXPECT_EQ(createMcp(configurator), 0u) << "another engine";
    // An engine ID from the inventory that differs from that of the agent must not prevent the
    // discovery.
    configurator.installation.run("UPDATE INV_SNMP_PARA SET ENGINE_ID = '80001f8880aabbccdd00000000'");
    EXPECT_EQ(createMcp(configurator), 0u) << "the inventory has an older one";
    // Protocol 0 stands for none, and this user is allowed without authentication. The stored
    // passwords are still in the row and have to be ignored.
    configurator.installation.run("UPDATE INV_SNMP_PARA SET USER_NAME = 'open', AUTH_PROTOCOL = 0, PRIV_PROTOCOL = 0");
    EXPECT_EQ(createMcp(configurator), 0u) << "no protocols";
    EXPECT_EQ(configurator.stop(), 0);
    EXPECT_THAT(configurator.log(), HasSubstr("0x39000a05"));
    EXPECT_THAT(configurator.log(), testing::Not(HasSubstr("privpass1")));
    // The whole file has to match: one line with a hexadecimal word and a decimal number.
    EXPECT_THAT(textOf(configurator.installation.root / "run/snmpv3_boot_counter"),
                testing::MatchesRegex("[0-9a-f]+ [0-9]+\n"));
}
