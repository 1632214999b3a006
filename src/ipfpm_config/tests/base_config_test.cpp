// Base configurations, from the command to the device and back.
#include "common/result_codes.h"
#include "ipfpm_config/records.h"
#include "messages/commands.h"
#include "messages/qpmsoam.h"
#include "running_configurator.h"

#include <gmock/gmock.h>

using namespace qPMSOAM;
using std::to_string;

namespace {

using Params = std::vector<std::pair<std::string, std::string>>;

// The parameters stay in the order given, and a key may occur twice, because they go into a list
// and not a map.
QAsnIPFPMOperatorItem point(int role, int operation, const Params& params) {
    QAsnIPFPMOperatorItem item{.iRole = role, .iOperationType = operation};
    for (const auto& [key, value] : params) item.paramItemLst.push_back({{}, key, value});
    return item;
}

QAsnConfigIPFPMReq request(std::initializer_list<QAsnConfigIPFPMReqItem> items) {
    QAsnConfigIPFPMReq request{.userID = 7};
    // The first test looks for this user number, 7, in the operation log.
    request.configIPFPMReqItemLst.assign(items);
    return request;
}

// The form in which clients send secrets.
std::string encrypted(const TestInstallation& installation, const std::string& secret) {
    // Needs etc/rsa.pub, so the configurator must have created its keys before. printf adds no
    // newline that would become part of the secret, but it takes the secret as its format: a
    // percent sign, backslash or single quote in it would change the result. The option -w0 keeps
    // the Base64 text on one line.
    return outputOf("printf '" + secret + "' | openssl pkeyutl -encrypt -pubin -inkey '" +
                    (installation.root / "etc/rsa.pub").string() +
                    "' -pkeyopt rsa_padding_mode:oaep -pkeyopt rsa_oaep_md:sha256 | base64 -w0");
}

// GoogleTest creates a new fixture for each test, so rows, settings and agent handlers of one test
// don't reach the next.
class BaseConfig : public testing::Test {
protected:
    RunningConfigurator configurator;

    QAsnConfigIPFPMRsp configure(const QAsnConfigIPFPMReq& what) {
        return configurator.ask<QAsnConfigIPFPMRsp>(cmd::ConfigureIPFPM, what);
    }
};

} // namespace

TEST_F(BaseConfig, WritesGlobalSettingsFirstAndTablesInOrder) {
    const auto response = configure(request({{{}, 1, 12, {{point(kMcp, kCreate, {{"zxIpfpmMcpInstId", "5"}})}}}}));
    EXPECT_EQ(response.errMsg.errorCode, 0);
    ASSERT_EQ(response.resultList.size(), 1u);
    EXPECT_EQ(response.resultList.front().iSeq, 1);
    EXPECT_EQ(response.resultList.front().errMsg.errorCode, 0);
    EXPECT_EQ(response.resultList.front().errMsg.errMsg.valueOrDefault(), "");
    // Each string is one set request, with its bindings separated by spaces. In the last one, the
    // instance number 5 isn't sent as a binding: it is the end of the OID, after column 2, and the
    // value 4 creates the row.
    EXPECT_THAT(setsOf(configurator.agent),
                testing::ElementsAre("316.1.1.1.1.0=1 316.1.1.1.2.0=127.0.0.1 316.1.1.1.3.0=65030", "164.1.1.0=1",
                                     "316.1.1.8.1.2.5=4"));
    // The program is stopped before its log is read, so it can't still be writing to it.
    EXPECT_EQ(configurator.stop(), 0);
    EXPECT_THAT(textOf(configurator.installation.root / "log/operation.log"),
                testing::AllOf(testing::HasSubstr("\"UserID\":7"), testing::HasSubstr("Configure IP FPM")));
}

TEST_F(BaseConfig, ReportsCodeAndPlaceOfFailures) {
    const SnmpAgent silentAgent;
    // Each new device lacks or changes one thing: 13 has no SNMP parameters, 14 an empty version,
    // 15 a port other than the agent's, and 16 has version 0, which is SNMPv1. The rows after that
    // give tables to roles and operations that the cases below need, such as role 3 (kTlp) with
    // operation 1 (kCreate) and table 20.
    configurator.installation.run(R"(
        INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DETAIL_VERSION, DEV_NAME, IP_ADDR) VALUES
            (13, 100, 'V1.0', 'without SNMP parameters', '127.0.0.1'), (14, 100, '', 'without a version', '127.0.0.1'),
            (15, 100, 'V1.0', 'silent', '127.0.0.1'), (16, 100, 'V1.0', 'SNMPv1', '127.0.0.1');
        INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, TIMEOUT, RETRIES, SET_COMMUNITY, GET_COMMUNITY)
            SELECT 14, VERSION, PORT, TIMEOUT, RETRIES, SET_COMMUNITY, GET_COMMUNITY FROM INV_SNMP_PARA;
        INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, TIMEOUT, RETRIES, SET_COMMUNITY, GET_COMMUNITY)
            SELECT 15, VERSION, 9, TIMEOUT, RETRIES, SET_COMMUNITY, GET_COMMUNITY FROM INV_SNMP_PARA WHERE DEV_ID = 12
            UNION SELECT 16, 0, PORT, TIMEOUT, RETRIES, SET_COMMUNITY, GET_COMMUNITY FROM INV_SNMP_PARA WHERE DEV_ID = 12;
        INSERT INTO TDT_IPFPM_BASE_CONFIG_ADAPT
            (DEV_TYPE_ID, ROLE, OPERATION_TYPE, SCENE, OS_VERSION, MIB_TABLE_ID) VALUES
            (100, 4, 1, -1, '.*', 1), (100, 4, 5, -1, '.*', 3), (100, 3, 1, -1, '.*', 20), (100, 1, 6, -1, '.*', 21);
        INSERT INTO TDT_IPFPM_SLA_PARAM (MibTableID, AttrID, AttrRole, DataType, OID, AttrKey) VALUES
            (20, 1, 2, 2, '1.3.6.1.4.1.32473.5.25.316.2.1.5.1.1', 'zxIpfpmDcpTlpId'),
            (20, 2, 1, 2, '1.3.6.1.4.1.32473.5.25.316.2.1.5.1.2', 'zxIpfpmDcpTlpIfIndex'),
            (21, 1, 2, 2, '1.3.6.1.4.1.32473.5.25.316.1.1.1.3',   'zxIpfpmMcpUdpPort');
    )");
    // Instance 8 exists and has users, while 5 and 6 have no row at the start. The cases about
    // existing and used instances depend on this difference.
    configurator.agent.put(Vb(Oid(kMib + "316.1.1.8.1.2.8"), 1)); // an existing row
    configurator.agent.put(Vb(Oid(kMib + "316.1.1.9.1.1.8"), 2)); // and its users

    const std::string global = "316.1.1.1.", tables = "316.1.1.8.", detailedErrors = "164.", none;
    const Params five = {{"zxIpfpmMcpInstId", "5"}}, six = {{"zxIpfpmMcpInstId", "6"}},
                 eight = {{"zxIpfpmMcpInstId", "8"}};
    // If the first object of a set request lies below the prefix in refused, the agent answers
    // with status. The response must then have code and text, where text is the device's address,
    // followed by the index if there is one.
    struct Case {
        const char* what;
        u32 neId;
        int role, operation;
        Params params;
        std::string refused; // objects
        int status;
        u32 code;
        const char* text;
    };
    // Where the device gives a detailed status, the response has the system code for it:
    // 0x41FB0004 becomes 0x40070078. The plain status 5 has no such code, so the general one of
    // the role is expected, such as rc::McpFailed. Three refusals still end in success: the switch
    // for detailed errors is optional, an instance that exists may be created again, and a row
    // that is already gone counts as deleted. In that last case the SNMPv1 device reports the
    // missing row with status 2.
    const Case cases[] = {
        {"global settings refused", 12, kMcp, kCreate, five, global, 0x41FB0007, 0x40070082, "127.0.0.1/5"},
        {"detailed errors refused", 12, kMcp, kCreate, five, detailedErrors, 5, 0, ""},
        {"table refused with a code", 12, kMcp, kCreate, five, tables, 0x41FB0004, 0x40070078, "127.0.0.1/5"},
        {"table refused without one", 12, kMcp, kCreate, five, tables, 5, rc::McpFailed, "127.0.0.1/5"},
        {"no index", 12, kMcp, kDelete, {}, none, 0, rc::McpFailed, "127.0.0.1"},
        {"invalid index", 12, kMcp, kDelete, {{"zxIpfpmMcpInstId", "5;1"}}, none, 0, rc::McpFailed, "127.0.0.1/5;1"},
        {"no tables for the role", 12, kDcp, kDelete, {}, none, 0, rc::DcpFailed, "127.0.0.1"},
        {"unknown role", 12, 9, kDelete, {}, none, 0, rc::IpfpmFailed, "127.0.0.1"},
        {"instance refused", 12, kMcpInstance, kCreate, six, tables, 5, rc::McpInstanceFailed, "127.0.0.1/6"},
        {"existing instance", 12, kMcpInstance, kCreate, eight, tables, 5, 0, ""},
        {"instance not deleted", 12, kMcpInstance, kDelete, five, tables, 5, rc::McpInstanceFailed, "127.0.0.1/5"},
        {"already deleted", 16, kMcp, kDelete, six, tables, 2, 0, ""},
        {"instance in use", 12, kMcpInstance, kDelete, eight, tables, 5, rc::InstanceInUse, "127.0.0.1/8"},
        {"interface without an index",
         12,
         kTlp,
         kCreate,
         {{"zxIpfpmDcpTlpId", "3"}, {"zxIpfpmDcpTlpIfIndex", "NE=12,PORT=9"}},
         none,
         0,
         rc::NoInterfaceIndex,
         "127.0.0.1/3"},
        {"interface",
         12,
         kTlp,
         kCreate,
         {{"zxIpfpmDcpTlpId", "3"}, {"zxIpfpmDcpTlpIfIndex", "NE=12,PORT=1"}},
         none,
         0,
         0,
         ""},
        {"row without a value", 12, kTlp, kCreate, {{"zxIpfpmDcpTlpId", "3"}}, none, 0, 0, ""},
        {"required single object", 12, kMcp, 6, {{"zxIpfpmMcpUdpPort", "65031"}}, none, 0, 0, ""},
        {"probe without an interface", 12, kProbeDcp, kCreate, {}, none, 0, rc::NoSnc, ""},
        {"silent device", 15, kMcp, kCreate, five, none, 0, rc::McpFailed, "127.0.0.1/5"},
        {"device without SNMP parameters", 13, kMcp, kCreate, five, none, 0, rc::InvalidDeviceId, ""},
        {"device without a version", 14, kMcp, kCreate, five, none, 0, rc::InvalidDeviceId, ""},
        {"unknown device", 99, kMcp, kCreate, five, none, 0, rc::InvalidDeviceId, ""},
    };
    // All cases share one configurator and one agent, so the checks after the loop see the
    // requests of every case.
    for (const Case& test : cases) {
        SCOPED_TRACE(test.what);
        configurator.agent.onSet = [&test](const Pdu& pdu) {
            // Looking at the first binding is enough, because the bindings of a request belong to
            // one group. Without the check for an empty prefix, kMib alone would match, and cases
            // without a refusal would be refused too. The dot at the end of a prefix keeps
            // "316.1.1.1." from matching 316.1.1.10.
            const bool isRefused =
                !test.refused.empty() && pdu.get_vb(0).get_printable_oid().starts_with(kMib + test.refused);
            return isRefused ? test.status : 0;
        };
        const auto response =
            configure(request({{{}, 1, test.neId, {{point(test.role, test.operation, test.params)}}}}));
        ASSERT_EQ(response.resultList.size(), 1u);
        const auto& error = response.resultList.front().errMsg;
        EXPECT_EQ(error.errorCode.asUnsigned(), test.code);
        EXPECT_EQ(error.errMsg.valueOrDefault(), test.text);
    }
    // The client named the interface as "NE=12,PORT=1". What reaches the device is its index, 1,
    // in column 2 of row 3.
    EXPECT_THAT(setsOf(configurator.agent), testing::Contains("316.2.1.5.1.2.3=1")) << "the interface's index";
    // Column 1 is the index of this table and must not be sent as an object. In the case "row
    // without a value" nothing else is left, so the PDU is empty and the case succeeds without a
    // request.
    EXPECT_THAT(setsOf(configurator.agent), testing::Each(testing::Not(testing::HasSubstr("316.2.1.5.1.1"))));
    // The object belongs to no row, so its OID ends in ".0".
    EXPECT_THAT(setsOf(configurator.agent), testing::Contains("316.1.1.1.3.0=65031"));

    // An empty request is refused as a whole: the code is in the response itself and not in a
    // result.
    EXPECT_EQ(configure({}).errMsg.errorCode.asUnsigned(), rc::DecodeFailed) << "nothing to do";
}

TEST_F(BaseConfig, SucceedsIfTheDeviceRefusesARepeatedRequest) {
    // One retry is needed, or the request would never be repeated. The additional column gives the
    // program a value to compare when it checks whether an existing row is its own.
    configurator.installation.run(R"(
        UPDATE INV_SNMP_PARA SET RETRIES = 1;
        INSERT INTO TDT_IPFPM_SLA_PARAM (MibTableID, AttrID, VbOrderNum, AttrRole, DataType, DefaultValue, OID, AttrKey)
            VALUES (1, 3, 3, 1, 2, '', '1.3.6.1.4.1.32473.5.25.316.1.1.8.1.3', 'zxIpfpmMcpPort');
    )");
    SnmpAgent& device = configurator.agent;
    bool losesAnswer = false;
    device.onSet = [&](const Pdu& pdu) {
        const Vb& row = pdu.get_vb(0);
        if (!row.get_printable_oid().starts_with(kMib + "316.1.1.8.")) return 0;
        // The flag is read and cleared in one step, so only the first request for the row loses
        // its answer. That request is accepted, but the answer comes after 10 seconds, which must
        // be longer than the time-out. The repeated one is refused at once with 12. If no answer
        // is to be lost, the first request already takes this second path.
        const bool isRepeated = !std::exchange(losesAnswer, false);
        device.answerAfter(isRepeated ? 0s : 10s);
        // A value of 6 deletes the row. Overwriting it with a binding without a value makes the
        // next query find no integer there, which the program takes as a missing row.
        if (isRepeated && row.get_printable_value() == "6") device.put(Vb(row.get_oid()));
        return isRepeated ? 12 : 0;
    };
    const auto run = [&](int operation, bool isAnswerLost) {
        losesAnswer = isAnswerLost;
        const auto response = configure(
            request({{{}, 1, 12, {{point(kMcp, operation, {{"zxIpfpmMcpInstId", "5"}, {"zxIpfpmMcpPort", "7"}})}}}}));
        return response.resultList.front().errMsg.errorCode.asUnsigned();
    };
    // The refusal comes after a full time-out, and the row has port 7 as wanted, so the creation
    // counts as done.
    EXPECT_EQ(run(kCreate, true), 0u);
    // The same row with the same port is still there, but the refusal comes at once. Nothing was
    // repeated, so the row must have existed before.
    EXPECT_EQ(run(kCreate, false), rc::McpFailed) << "the number is in use";
    // For the deletion it is enough that the row is gone.
    EXPECT_EQ(run(kDelete, true), 0u);

    // The row has the wanted number but port 9 instead of 7. This difference is what shows that it
    // belongs to someone else.
    device.put(Vb(Oid(kMib + "316.1.1.8.1.2.5"), 1)); // another operator's row
    device.put(Vb(Oid(kMib + "316.1.1.8.1.3.5"), 9));
    device.onSet = [&](const Pdu& pdu) {
        const bool isRow = pdu.get_vb(0).get_printable_oid().starts_with(kMib + "316.1.1.8.");
        // After 1.1 seconds, a refusal looks like the answer to a repeated request if the time-out
        // is one second. The program must then compare the port to notice that the row isn't its
        // own.
        device.answerAfter(isRow ? 1100ms : 0ms);
        return isRow ? 12 : 0;
    };
    EXPECT_EQ(run(kCreate, false), rc::McpFailed) << "the device is only slow";
}

TEST_F(BaseConfig, ReachesDevicesOverTheNeChannel) {
    // The temporary stream is closed at the end of this statement, so the line is in the file
    // before the first command is sent.
    std::ofstream(configurator.installation.root / "etc/zarvo.cfg", std::ios::app) << "IPFPM_SNMP_TIMEOUT_VALUE = 1\n";
    // Collection method 2 selects the NE channel. The SNMPv3 user is one that only the manager
    // knows, so the parameters stored here wouldn't do for asking the device directly.
    configurator.installation.run(R"(
        INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (100, 2);
        UPDATE INV_SNMP_PARA SET TIMEOUT = 5, VERSION = 3, USER_NAME = 'known to its manager alone';
        INSERT INTO TDT_IPFPM_BASE_CONFIG_ADAPT
            (DEV_TYPE_ID, ROLE, OPERATION_TYPE, SCENE, OS_VERSION, MIB_TABLE_ID) VALUES (100, 4, 1, -1, '.*', 1);
    )");
    const auto mcp = request({{{}, 1, 12, {{point(kMcp, kCreate, {{"zxIpfpmMcpInstId", "5"}})}}}});
    EXPECT_EQ(configure(mcp).resultList.front().errMsg.errorCode, 0);
    // The requests are the same as in the first test, which uses UDP: the channel changes the way,
    // not the content or the order.
    EXPECT_THAT(setsOf(configurator.agent),
                testing::ElementsAre("316.1.1.1.1.0=1 316.1.1.1.2.0=127.0.0.1 316.1.1.1.3.0=65030", "164.1.1.0=1",
                                     "316.1.1.8.1.2.5=4"));
    // A detailed status must come through the manager unchanged, or it couldn't be turned into the
    // same system code as over UDP.
    configurator.agent.onSet = [](const Pdu&) { return 0x41FB0004; };
    EXPECT_EQ(configure(mcp).resultList.front().errMsg.errorCode, 0x40070078);

    configurator.agent.put(Vb(Oid(kMib + "316.1.1.8.1.2.8"), 1)); // an existing row
    configurator.agent.onSet = [](const Pdu& pdu) {
        return pdu.get_vb(0).get_printable_oid().starts_with(kMib + "316.1.1.8.") ? 5 : 0;
    };
    const auto instance = request({{{}, 1, 12, {{point(kMcpInstance, kCreate, {{"zxIpfpmMcpInstId", "8"}})}}}});
    EXPECT_EQ(configure(instance).resultList.front().errMsg.errorCode, 0);

    configurator.agent.onSet = [&](const Pdu& pdu) {
        if (!pdu.get_vb(0).get_printable_oid().starts_with(kMib + "316.1.1.8.")) return 0;
        // This is longer than the one second set above. Over UDP the refusal would count as the
        // answer to a repeated request, and since table 1 has no further column here, row 8 would
        // be taken as newly created. Over the NE channel the time must not matter, so the failure
        // is reported.
        configurator.agent.answerAfter(1100ms); // its manager is slow
        return 5;
    };
    const auto inUse = request({{{}, 1, 12, {{point(kMcp, kCreate, {{"zxIpfpmMcpInstId", "8"}})}}}});
    EXPECT_EQ(configure(inUse).resultList.front().errMsg.errorCode.asUnsigned(), rc::McpFailed);
    EXPECT_EQ(configurator.stop(), 0);
    // The text is spelt as the program logs it; correcting it only here would make the test fail.
    EXPECT_THAT(configurator.log(), testing::HasSubstr("recevied PDU:"));
}

TEST_F(BaseConfig, WritesNewColoursToTheNextDcp) {
    // Each colour is set first and then used by a new DCP, so the device shows which value was in
    // force. The command succeeds and repeats the value even for "too long"; only the request to
    // the device shows that 123 was used instead.
    for (const char* const colours : {"123", "456", "too long"}) {
        const QAsnSetIPFPMColorConfigReq change{.strColorConfig = "any", .colorConfigValue = colours};
        const auto changed = configurator.ask<QAsnSetIPFPMColorConfigRsp>(cmd::SetIPFPMColour, change);
        EXPECT_EQ(changed.errMsg.errorCode, 0);
        EXPECT_EQ(changed.strColorConfig, "any");
        EXPECT_EQ(changed.colorConfigValue, colours);
        configure(request({{{}, 1, 12, {{point(kDcp, kCreate, {{"zxIpfpmDcpId", "10.0.0.9"}})}}}}));
    }
    const std::string dcp = "316.2.1.1.1.0=1 316.2.1.1.2.0=10.0.0.9 316.2.1.1.3.0=", detailedErrors = "164.1.1.0=1";
    EXPECT_THAT(setsOf(configurator.agent), testing::ElementsAre(dcp + "123", detailedErrors, dcp + "456",
                                                                 detailedErrors, dcp + "123", detailedErrors))
        << "the first setting replaces an invalid one";
}

TEST_F(BaseConfig, StopsAfterAFailure) {
    // The members 2, one without an index, and 3 are written after their parent 1, and the
    // operator 4 comes after all of them. The member without an index fails before anything is
    // sent, so neither 3 nor 4 may reach the device.
    auto parent = point(kMcp, kDelete, {{"zxIpfpmMcpInstId", "1"}});
    parent.memOperatorItemLst.getOrCreate().push_back(point(kMcp, kDelete, {{"zxIpfpmMcpInstId", "2"}}));
    parent.memOperatorItemLst->push_back(point(kMcp, kDelete, {}));
    parent.memOperatorItemLst->push_back(point(kMcp, kDelete, {{"zxIpfpmMcpInstId", "3"}}));
    const auto response = configure(
        request({{{}, 1, 12, {{parent, point(kMcp, kDelete, {{"zxIpfpmMcpInstId", "4"}})}}}, {{}, 2, 12, {}}}));
    // The second item has no operators, but it still gets a result of its own.
    ASSERT_EQ(response.resultList.size(), 2u);
    EXPECT_THAT(setsOf(configurator.agent), testing::ElementsAre("316.1.1.8.1.2.1=6", "316.1.1.8.1.2.2=6"));
}

TEST_F(BaseConfig, NeverLogsKeys) {
    const std::string secret = "open-sesame-7";
    // With order number 0 the key becomes the first binding, which the refusal below relies on.
    // The additional parameter is ordinary text whose name contains "Auth", so its value must be
    // hidden because of the name and not the type.
    configurator.installation.run(R"(
        UPDATE TDT_IPFPM_SLA_PARAM SET VbOrderNum = 0 WHERE AttrKey = 'zxIpfpmMcpAuthKey';
        INSERT INTO TDT_IPFPM_SLA_PARAM (MibTableID, AttrID, VbOrderNum, AttrRole, DataType, OID, AttrKey) VALUES
            (2, 4, 4, 1, 1, '1.3.6.1.4.1.32473.5.25.316.1.1.7.1.4', 'zxIpfpmMcpAuthText');
    )");
    // The program has to run before anything can be encrypted, because the test waits for it to
    // create the public key.
    configurator.start();
    ASSERT_TRUE(eventually([&] { return exists(configurator.installation.root / "etc/rsa.pub"); }));
    const std::string sent = encrypted(configurator.installation, secret);
    const auto withKey = request({{{},
                                   1,
                                   12,
                                   {{point(kMcp, kCreate,
                                           {{"zxIpfpmMcpInstId", "5"},
                                            {"zxIpfpmMcpAuthKeyId", "2"},
                                            {"zxIpfpmMcpAuthKey", sent},
                                            {"zxIpfpmMcpAuthText", "said-plainly"}})}}}});
    EXPECT_EQ(configure(withKey).resultList.front().errMsg.errorCode, 0);
    // The agent holds the decrypted key in column 3 of row 2, where 2 is the key's number. This
    // proves that the secret was really in use before its absence from the log is checked.
    EXPECT_EQ(configurator.agent.at(Oid(kMib + "316.1.1.7.1.3.2")).get_printable_value(), secret);

    // Refusing the request whose first binding is text makes the program log the refused binding,
    // the place where a key could most easily slip into the log.
    configurator.agent.onSet = [](const Pdu& pdu) { return pdu.get_vb(0).get_syntax() == SnmpSyntax::Octets ? 5 : 0; };
    EXPECT_EQ(configure(withKey).resultList.front().errMsg.errorCode.asUnsigned(), rc::McpFailed);
    EXPECT_EQ(configurator.stop(), 0);
    const std::string log = configurator.log();
    // Without this check, the test would also pass if the refused binding were never logged.
    EXPECT_THAT(log, testing::HasSubstr("ErrVBOid:" + kMib + "316.1.1.7.1.3.2"));
    for (const std::string& hidden : {secret, sent, std::string("private"), std::string("said-plainly")})
        EXPECT_EQ(log.find(hidden), std::string::npos) << hidden;
}

// Each silent device only blocks one thread, so all others finish first.
TEST(BaseConfigOfManyDevices, SilentDevicesDontDelayOthers) {
    // Five of the 200 devices are silent. The test needs more than five threads for devices: with
    // five or fewer, the silent ones could block them all and the others would have to wait.
    constexpr int devices = 200, first = 1000;
    RunningConfigurator configurator(Database::Sqlite, 10);
    // Listens on all local addresses, so it can be reached at whatever local address a device has.
    SnmpAgent silent("0.0.0.0");
    silent.beSilent(true);
    configurator.addDevices(devices);
    // Sequence numbers start at 0 and devices at 1000, so these five are the numbers 0, 40, 80,
    // 120 and 160. They are spread over the request, so the order of the items can't put them
    // last.
    configurator.installation.run("UPDATE INV_SNMP_PARA SET PORT = " + to_string(silent.port()) +
                                  " WHERE DEV_ID IN (1000, 1040, 1080, 1120, 1160)");
    QAsnConfigIPFPMReq all;
    for (int i = 0; i < devices; ++i)
        all.configIPFPMReqItemLst.push_back(
            {{}, i, first + i, {{point(kMcp, kCreate, {{"zxIpfpmMcpInstId", to_string(i)}})}}});

    const auto response = configurator.ask<QAsnConfigIPFPMRsp>(cmd::ConfigureIPFPM, all);
    ASSERT_EQ(response.resultList.size(), std::size_t(devices));
    std::vector<int> failed;
    int place = 0;
    for (const auto& item : response.resultList) {
        if (item.errMsg.errorCode != 0) failed.push_back(item.iSeq);
        // The results are expected in the order in which the devices finish. Places 1 to 195 must
        // be successes and 196 to 200 failures, so a single silent device that finished early
        // would break two places.
        EXPECT_EQ(item.errMsg.errorCode != 0, ++place > devices - 5) << item.iSeq;
    }
    // The silent devices may give up in any order among themselves, so only the set of numbers is
    // compared.
    EXPECT_THAT(failed, testing::UnorderedElementsAre(0, 40, 80, 120, 160));
}
