#include "pm_common/snmp_requests.h"

#include "common/device_records.h"
#include "common/result_codes.h"
#include "http_forwarder/http_forwarder.h"
#include "installation.h"
#include "json_helpers/json_utils.h"
#include "pm_common/inventory.h"
#include "snmp/target.h"
#include "snmp/testing/agent.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <arpa/inet.h>
#include <json/value.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

using namespace CPMSCommonFunctions;

namespace {

// The inventory service on a separate server, which accepts one connection for each request.
class InventoryServer {
public:
    InventoryServer() {
        ::bind(m_socket, reinterpret_cast<sockaddr*>(&m_address), sizeof m_address);
        ::listen(m_socket, 8);
        socklen_t size = sizeof m_address;
        ::getsockname(m_socket, reinterpret_cast<sockaddr*>(&m_address), &size);
        m_thread = std::thread([this] { serve(); });
    }
    ~InventoryServer() {
        ::shutdown(m_socket, SHUT_RDWR);
        m_thread.join();
        ::close(m_socket);
    }
    std::string url() const { return "http://127.0.0.1:" + std::to_string(ntohs(m_address.sin_port)); }

private:
    void serve() {
        for (int client; (client = ::accept(m_socket, nullptr, nullptr)) >= 0; ::close(client)) {
            std::string request;
            char part[4096];
            for (size_t head;
                 (head = request.find("\r\n\r\n")) == request.npos || request.size() < head + 4 + length(request);)
                if (const auto size = ::read(client, part, sizeof part); size > 0)
                    request.append(part, static_cast<size_t>(size));
                else
                    break;
            const size_t blank = request.find(' '), end = request.find(' ', blank + 1);
            Json::Value body;
            JsonUtils::ParseToJson(body, request.substr(request.find("\r\n\r\n") + 4));
            const auto [status, answer] =
                inventory::answer(request.substr(0, blank), request.substr(blank + 1, end - blank - 1), body);
            const std::string text = JsonUtils::ToText(answer);
            const std::string reply = "HTTP/1.1 " + std::to_string(status) +
                                      " x\r\nConnection: close\r\nContent-Length: " + std::to_string(text.size()) +
                                      "\r\n\r\n" + text;
            EXPECT_EQ(::write(client, reply.data(), reply.size()), static_cast<ssize_t>(reply.size()));
        }
    }
    static size_t length(const std::string& request) {
        const size_t at = request.find("Content-Length: ");
        return at == request.npos ? 0 : std::stoul(request.substr(at + 16));
    }

    const int m_socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in m_address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    std::thread m_thread;
};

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

    // A record as a collector makes it of the inventory's answer.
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
    static Json::Value question() {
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

TEST_F(DeviceRequests, FromTheInventoryToAValue) {
    Json::Value answer;
    ASSERT_EQ(sendUrlbyIR("POST", path, answer, question(), 60), 0);
    ASSERT_EQ(answer["objList"].size(), 1u);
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
    EXPECT_EQ(getValueFromDev(&record, pdu, number), uint32_t(rc::NoValue)); // does not fit
    EXPECT_EQ(number, 7);

    for (const int version : {version1, version2c}) { // an absent object is the same in both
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

TEST_F(DeviceRequests, TheSameThroughAnHttpServer) {
    const InventoryServer server;
    NETP::SendHttpMsgRspStruct response;
    NETP::DirectSendTheHttpMsg({"POST", server.url() + path, std::chrono::seconds(20), JsonUtils::ToText(question())},
                               response);
    EXPECT_EQ(response.httpStatus, 200);
    EXPECT_EQ(response.body.find("public"), std::string::npos); // secrets are sent in encrypted form
    Json::Value answer;
    JsonUtils::ParseToJson(answer, response.body);
    const StDeviceInfo record = device(answer);
    uint64_t octets = 0;
    Pdu pdu = asking(kOctets);
    EXPECT_EQ(getValueFromDev(&record, pdu, octets), 0u);
    EXPECT_EQ(octets, 4294967295u);
}

TEST_F(DeviceRequests, OverAnAbsentManager) {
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
        auto code = static_cast<uint32_t>(c.result); // as callers keep it
        EXPECT_EQ(isSNMPErrorCode(code), c.isCode) << c.result;
        EXPECT_EQ(code, c.isCode ? c.code : static_cast<uint32_t>(c.result)) << c.result;
        std::string text;
        EXPECT_EQ(getNmsErrorMsgForSnmpResult(c.result, 100, text), c.forClient) << c.result;
        EXPECT_FALSE(text.empty()) << c.result;
    }
}
