#include "pm_common/snmp_requests.h"

#include "common/device_records.h"
#include "common/result_codes.h"
#include "installation.h"
#include "json_helpers/json_utils.h"
#include "pm_common/inventory.h"
#include "snmp/target.h"
#include "snmp/testing/agent.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <gtest/gtest.h>
#include <json/value.h>

using namespace CPMSCommonFunctions;

namespace {

const std::string kName = "1.3.6.1.2.1.1.5.0", kOctets = "1.3.6.1.2.1.31.1.1.1.6.1", kAbsent = "1.3.6.1.2.1.1.99.0";

class DeviceRequests : public testing::Test {
protected:
    DeviceRequests() {
        agent.put({Oid(kName), OctetStr("router-12" + std::string(300, '.'))});
        agent.put({Oid(kOctets), Gauge32{4294967295u}});
        std::string community;
        encryptPassword("public", community);
        installation.run("UPDATE INV_SNMP_PARA SET TIMEOUT = 3, VERSION = 1, PORT = " + std::to_string(agent.port()) +
                         ", GET_COMMUNITY = '" + community + "', SET_COMMUNITY = '" + community +
                         "' WHERE DEV_ID = 12");
    }

    // Creates a device record from the inventory's answer, as collectors do.
    static StDeviceInfo device(const Json::Value& answer) {
        const Json::Value& para = answer["objList"][0];
        StDeviceInfo device{.ulDevId = 12, .usDevTypeID = 100};
        EXPECT_EQ(para["nativeId"], "NE=12");
        CTarget target(UdpAddress("127.0.0.1", static_cast<uint16_t>(para["port"].asInt())));
        target.set_version(para["version"].asInt());
        target.set_timeout(para["timeout"].asInt() * 100);
        target.set_readcommunity(para["getCommunity"].asString());
        target.set_writecommunity(para["setCommunity"].asString());
        device.pTarget = std::make_shared<const SnmpTarget>(target);
        return device;
    }
    static Json::Value request() {
        Json::Value body;
        body["nativeIds"].append("NE=12");
        body["nativeIds"].append("NE=99");
        return body;
    }
    static Pdu asking(const std::string& oid) {
        Pdu pdu;
        pdu += Vb(Oid(oid));
        return pdu;
    }

    const PmInstallation installation;
    SnmpAgent agent;
    const std::string path = "/rest/resource/v2/nes/devsnmpparams/action/batch-query";
};

} // namespace

TEST_F(DeviceRequests, ReadAndWriteValuesOfAnInventoryDevice) {
    Json::Value answer;
    ASSERT_EQ(sendUrlbyIR("POST", path, answer, request(), 60), 0);
    ASSERT_EQ(answer["objList"].size(), 1u);
    EXPECT_EQ(JsonUtils::ToText(answer).find("public"), std::string::npos); // secrets are encrypted
    StDeviceInfo record = device(answer);

    std::string name;
    Pdu pdu = asking(kName);
    EXPECT_EQ(getValueFromDev(&record, pdu, name), 0u);
    EXPECT_EQ(name.substr(0, 9), "router-12");
    EXPECT_EQ(name.size(), 255u);
    uint64_t octets = 0;
    int32_t number = 7;
    pdu = asking(kOctets);
    EXPECT_EQ(getValueFromDev(&record, pdu, octets), 0u);
    EXPECT_EQ(octets, 4294967295u);
    pdu = asking(kOctets);
    EXPECT_EQ(getValueFromDev(&record, pdu, number), uint32_t(rc::NoValue)); // the value is too large
    EXPECT_EQ(number, 7);

    for (const int version : {version1, version2c}) { // both return the same code for a missing object
        SnmpTarget target = *record.pTarget;
        target.set_version(version);
        record.pTarget = std::make_shared<const SnmpTarget>(target);
        pdu = asking(kAbsent);
        EXPECT_EQ(getValueFromDev(&record, pdu, number), 2u) << version;
    }

    pdu.clear();
    formVbAndToPdu(pdu, "1.3.6.1.4.1.32473.1", 5);
    EXPECT_EQ(setValueToDev(&record, pdu), 0u);
    EXPECT_EQ(agent.at(Oid("1.3.6.1.4.1.32473.1")).get_printable_value(), "5");
    agent.onSet = [](const Pdu&) { return 6678; };
    EXPECT_EQ(setValueToDev(&record, pdu), 6678u);
    record.pTarget = nullptr;
    EXPECT_EQ(setValueToDev(&record, pdu), uint32_t(rc::NoSnmpTarget));
}

TEST_F(DeviceRequests, FailWithoutAnNeManager) {
    const StDeviceInfo record{.ulDevId = 12, .usDevTypeID = 100, .bIsProxyCollector = true};
    uint64_t octets = 0;
    Pdu pdu = asking(kOctets);
    EXPECT_EQ(getValueFromDev(&record, pdu, octets), uint32_t(rc::DeviceTimeout));
}

TEST(SnmpRequests, CodesOfResults) {
    const uint32_t timeout = rc::DeviceTimeout, failed = rc::SnmpFailed;
    const struct {
        int64_t result;
        uint32_t code;      // getSNMPErrorCode
        bool isCode;        // isSNMPErrorCode
        uint32_t forClient; // getNmsErrorMsgForSnmpResult
    } cases[] = {
        {0, 0, false, 0},
        {-5, timeout, true, timeout},
        {-1, failed, false, failed},
        {-12, failed, false, failed},
        {12, failed, false, 12},
        {11, failed, false, 2},
        {18, failed, false, 2},
        {6678, failed, false, 6678},
        {0x39000A05, 0x39000A05, true, 0x39000A05},
        {0x4007007C, 0x4007007C, true, 0x4007007C},
        {0x41FB0007, 0x41FB0007, true, 0x41FB0007},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(getSNMPErrorCode(c.result), c.code) << c.result;
        auto code = static_cast<uint32_t>(c.result); // callers store it like this
        EXPECT_EQ(isSNMPErrorCode(code), c.isCode) << c.result;
        EXPECT_EQ(code, c.isCode ? c.code : static_cast<uint32_t>(c.result)) << c.result;
        std::string text;
        EXPECT_EQ(getNmsErrorMsgForSnmpResult(c.result, 100, text), c.forClient) << c.result;
        EXPECT_FALSE(text.empty()) << c.result;
    }
}
