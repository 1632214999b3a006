#include "rest_client/pm_http_proxy.h"

#include "json_helpers/json_utils.h"
#include "rest_client/testing/qdvs.h"
#include "tracelog/log_capture.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <gtest/gtest.h>

namespace {

std::string plain(const ProtectedText& text) {
    std::string result = "not encrypted";
    EXPECT_EQ(ZARVOAESCipher::decryptEx(text.stored, result), 0);
    return result;
}

// Quotes a JSON document, so that another one can contain it as text.
std::string quoted(const std::string& document) {
    std::string text = JsonUtils::ToText(document);
    text.pop_back();
    return text;
}

class AccessParameters : public testing::Test {
protected:
    std::string params(const std::string& value) {
        return R"({"protocol":"snmp","auth_name":"v3","encryption":"e","usedby":"u","value":)" + quoted(value) + "}";
    }

    Qdvs& qdvs = Qdvs::instance();
    const LogCapture log;
};

TEST_F(AccessParameters, OfSnmpAndTelnet) {
    std::vector<StDevSnmpParams> snmp(5);
    const std::string records = R"([{"Version":3,"AuthPwd":"s3cret","PrivPwd":{},"Location":"here"},{"Port":161}])";
    qdvs.willAnswer(R"([{"neid":7,"params":)" + params(records) + R"(},{"neid":8,"params":)" + params("{}") + "}]");
    EXPECT_EQ(PMHTTPProxy::getSNMPPara("ask", snmp, 20), 0);
    ASSERT_EQ(snmp.size(), 2);
    ASSERT_EQ(snmp[0].params.snmpParaList.size(), 2);
    const StSnmpParaRec& record = snmp[0].params.snmpParaList[0];
    EXPECT_EQ(plain(record.AuthPwd), "s3cret");
    EXPECT_EQ(plain(record.PrivPwd), "");
    EXPECT_EQ(record.Location, "here");
    EXPECT_EQ(snmp[0].params.snmpParaList[1].AuthPwd.stored, "");
    EXPECT_TRUE(snmp[1].params.snmpParaList.empty());
    EXPECT_TRUE(log.has("Exception caught while parsing StringPass value"));

    std::vector<StDevTelnetParams> telnet;
    qdvs.willAnswer(R"([{"neid":7,"params":)" + params(R"({"LoginUser":"u","LoginPwd":"s3cret"})") + "}]");
    EXPECT_EQ(PMHTTPProxy::getTelnetPara("ask", telnet, 20), 0);
    ASSERT_EQ(telnet.size(), 1);
    EXPECT_EQ(plain(telnet[0].params.telnetPara.LoginPwd), "s3cret");
    EXPECT_FALSE(log.has("s3cret"));

    qdvs.willAnswer("", 503);
    EXPECT_EQ(PMHTTPProxy::getTelnetPara("ask", telnet, 20), 503);
    EXPECT_EQ(telnet.size(), 1);
}

TEST_F(AccessParameters, TimeStamp) {
    for (const auto& [reply, expected] : {std::pair(R"({"timestamp":5})", 5u), {"{}", 0u}, {"[]", 0u}}) {
        uint32_t timestamp = 9;
        qdvs.willAnswer(reply);
        EXPECT_EQ(PMHTTPProxy::getSNMPParaTS("ask", timestamp, 20), 0);
        EXPECT_EQ(timestamp, expected) << reply;
    }
}

TEST_F(AccessParameters, ChangesAreSortedByTime) {
    const std::string key = quoted(R"({"neid":7,"protocol":"snmp","auth_name":"v3"})");
    const std::string value = quoted(R"({"neid":7,"params":)" + params(R"([{"AuthPwd":"s3cret"}])") + "}");
    const auto change = [](int time, const std::string& operation, const std::string& key, const std::string& value) {
        return R"({"timestamp":)" + std::to_string(time) + R"(,"operation":")" + operation + R"(","key":)" + key +
               R"(,"value":)" + value + "}";
    };
    qdvs.willAnswer("[" + change(30, "DELETE", key, value) + "," + change(20, "PUT", key, value) + "," +
                    change(10, "PUT", key, value) + "," + change(11, "PUT", R"("")", value) + "," +
                    change(12, "PUT", R"("{")", value) + "," +
                    change(13, "PUT", R"("{\"protocol\":\"telnet\"}")", value) + "," +
                    change(14, "PUT", key, R"("s3cret")") + "]");
    std::vector<StSnmpParaChange> changes(1);
    uint32_t latest = 0;
    EXPECT_EQ(PMHTTPProxy::getSNMPParaChange("ask", changes, 20, latest), 0);
    EXPECT_EQ(latest, 30);
    ASSERT_EQ(changes.size(), 3);
    EXPECT_EQ(changes[1].timestamp, 10);
    EXPECT_EQ(changes[2].timestamp, 20);
    EXPECT_EQ(changes[2].keyInfo.neid, 7);
    EXPECT_EQ(plain(changes[2].valueInfo.params.snmpParaList.at(0).AuthPwd), "s3cret");
    EXPECT_EQ(changes[2].value.find_first_not_of('*'), std::string::npos);
    EXPECT_EQ(changes[2].valueInfo.params.value.find_first_not_of('*'), std::string::npos);
    EXPECT_FALSE(log.has("s3cret"));
}

TEST(JsonTransfer, GatewayAccessIsOptional) {
    UpdateDevInfoReq request;
    request.neInfoList.resize(1);
    for (const bool wanted : {true, false}) {
        Json::Value document;
        JsonTransferImpl(wanted).transfer(request, document);
        EXPECT_EQ(document["neInfoList"][0].isMember("extendedQxDevInfo"), wanted);
    }
}

} // namespace
