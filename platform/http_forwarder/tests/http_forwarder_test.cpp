/*
 * Tests the forwarder against real HTTP and HTTPS servers, which run as Python child processes,
 * and against a function registered in this process. The suite first writes a configuration with
 * its own certificate authority, because the settings are read once. Most tests start a server,
 * send requests through ask and compare the JSON that describes what the server received.
 */
#include "http_forwarder/http_forwarder.h"
#include "json_helpers/json_utils.h"
#include "tracelog/log_capture.h"
#include "zarvo_sdk/testing/test_root.h"
#include "zarvo_taskmgr/process.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>
#include <unistd.h>

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using namespace NETP;

namespace {

constexpr int kNoAnswer = 0x39000012;

class Server {
public:
    explicit Server(const std::string& certificate = "-")
        : m_process("/usr/bin/python3", {PM_SOURCE_DIR "/platform/http_forwarder/tests/server.py", certificate}),
          m_port(m_process.readLine()),
          m_url((certificate == "-" ? "http://127.0.0.1:" : "https://localhost:") + m_port) {}
    std::string operator/(const std::string& path) const { return m_url + '/' + path; }
    const std::string& port() const { return m_port; }

private:
    // The order of the members matters: the process must run before its first line can be read as
    // the port, and the URL needs the port.
    ChildProcess m_process;
    const std::string m_port, m_url;
};

SendHttpMsgRspStruct ask(const std::string& method, const std::string& url, const std::string& body = "",
                         std::chrono::seconds timeout = 20s) {
    // Starts with values of an earlier request, so a test fails if the forwarder doesn't clear
    // them.
    SendHttpMsgRspStruct answer{.errorCode = 7, .body = "of the last request"};
    DirectSendTheHttpMsg({method, url, timeout, body}, answer);
    return answer;
}

Json::Value json(const SendHttpMsgRspStruct& answer) {
    Json::Value value;
    EXPECT_EQ(JsonUtils::ParseToJson(value, answer.body), 0) << answer.body;
    return value;
}

const TestRoot root; // settings are read once in a process

class HttpForwarder : public ::testing::Test {
protected:
    // This must run before the first request, which reads the path of the authority's certificate
    // from the settings.
    static void SetUpTestSuite() {
        fs::create_directory(root / "etc");
        std::ofstream(root / "etc/platform.json")
            << R"({"restGatewayCa": ")" << certificate("gateway").string() << "\"}";
    }

    static fs::path certificate(const std::string& name) {
        const std::string file = root / (name + ".pem");
        // The certificate is self-signed, so the same file can serve as the authority. The key is
        // appended to it, which gives the server both in one file.
        const std::string command =
            "openssl req -x509 -newkey rsa:2048 -nodes -days 2 -subj /CN=localhost -addext subjectAltName=DNS:localhost"
            " -keyout " +
            file + ".key -out " + file + " 2>/dev/null && cat " + file + ".key >> " + file;
        EXPECT_EQ(std::system(command.c_str()), 0);
        return file;
    }

    LogCapture log;
};

TEST_F(HttpForwarder, Requests) {
    const Server server;
    auto answer = ask("PUT", server / "a?b=c", R"({"x":1})");
    EXPECT_EQ(answer.errorCode, 0);
    EXPECT_TRUE(answer.IsSucceedStatusCode());
    Json::Value seen = json(answer);
    const int connection = seen["peer"].asInt();
    EXPECT_EQ(seen["method"], "PUT");
    EXPECT_EQ(seen["path"], "/a?b=c");
    EXPECT_EQ(seen["body"], R"({"x":1})");
    EXPECT_EQ(seen["type"], "application/json");

    // A query may be raw JSON, with its closing line feed.
    seen = json(ask("GET", server / "q%20?condition={\"value\":[7,9],\"n\":\"#\xc3\xa4\"}\n"));
    // The existing %20 stays as it is, the two bytes of the umlaut become %C3%A4, and the line
    // feed becomes %0A. Unencoded, the "#" would have cut off the rest.
    EXPECT_EQ(seen["path"], "/q%20?condition=%7B%22value%22:%5B7,9%5D,%22n%22:%22%23%C3%A4%22%7D%0A");
    EXPECT_EQ(seen["method"], "GET");
    EXPECT_EQ(seen["body"], "");
    // The same peer as before shows that the second request reused the connection.
    EXPECT_EQ(seen["peer"].asInt(), connection);

    answer = ask("DELETE", server / "missing");
    EXPECT_EQ(answer.errorCode, 0);
    EXPECT_EQ(answer.httpStatus, 404);
    EXPECT_EQ(json(answer)["method"], "DELETE");
    // The redirect itself is the answer; it isn't followed.
    EXPECT_EQ(ask("GET", server / "moved").httpStatus, 302);
}

TEST_F(HttpForwarder, NoAnswer) {
    const Server server;
    for (const std::string& url :
         {server / "cut", server / "noise", server / "long", server / "slow", std::string("http://127.0.0.1:1/"),
          std::string("file:///etc/passwd"), std::string()}) {
        const auto answer = ask("GET", url, "", 1s);
        EXPECT_EQ(answer.errorCode, kNoAnswer) << url;
        EXPECT_EQ(answer.httpStatus, 0);
        EXPECT_TRUE(answer.body.empty()) << answer.body.size();
    }
    // One warning for each of the seven URLs.
    EXPECT_EQ(log.lines().size(), 7u);
    // The thread's handle still works after these failures.
    EXPECT_EQ(ask("GET", server / "").httpStatus, 200);
}

TEST_F(HttpForwarder, ExitFlagEndsATransfer) {
    const Server server;
    // The statement runs in a child process, so the exit flag doesn't stop the requests of other
    // tests. _exit leaves without running the destructors of the objects that the child inherited.
    EXPECT_EXIT(
        {
            ZarvoSetExitFlag();
            _exit(ask("GET", server / "slow", "", 60s).errorCode == kNoAnswer ? 0 : 1);
        },
        testing::ExitedWithCode(0), "");
}

TEST_F(HttpForwarder, OnlyTheConfiguredAuthorityIsTrusted) {
    const Server gateway(root / "gateway.pem");
    EXPECT_EQ(ask("GET", gateway / "").httpStatus, 200);
    // The authority is the configured one, but the certificate is issued for localhost and not for
    // this address.
    EXPECT_EQ(ask("GET", "https://127.0.0.1:" + gateway.port()).errorCode, kNoAnswer); // another name

    // Here the name matches, but the certificate isn't signed by the configured authority.
    const Server stranger(certificate("stranger"));
    EXPECT_EQ(ask("GET", stranger / "").errorCode, kNoAnswer);
}

TEST_F(HttpForwarder, ParallelRequests) {
    const Server server(root / "gateway.pem");
    // Declared after the server, so the threads are joined before the server is destroyed.
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 8; ++thread)
        threads.emplace_back([&, thread] {
            for (int i = 0; i < 20; ++i) {
                // Each of the 160 requests has its own path, so an answer that reached the wrong
                // thread would be noticed.
                const std::string path = std::to_string(thread) + '/' + std::to_string(i);
                EXPECT_EQ(json(ask("GET", server / path))["path"], '/' + path);
            }
        });
}

TEST_F(HttpForwarder, UsesTheLocalServiceWithoutAGateway) {
    // No gateway is configured, so the prefix is empty and the URL begins with "/".
    const std::string url = FrameUtil::GetIRReqHeadByAppVerJson() + "/rest?condition={7}\n";
    EXPECT_EQ(ask("GET", url).errorCode, kNoAnswer);

    // The lambda captures nothing, because LocalService is a plain function pointer.
    SetLocalService([](const std::string& method, const std::string& url, const Json::Value& body) {
        Json::Value answer;
        answer[method] = url;
        answer["body"] = body;
        return std::pair(201, answer);
    });
    const auto answer = ask("POST", url, "[1]");
    EXPECT_EQ(answer.errorCode, 0);
    EXPECT_EQ(answer.httpStatus, 201);
    EXPECT_EQ(json(answer)["POST"], "/rest?condition=%7B7%7D%0A");
    EXPECT_EQ(json(answer)["body"][0], 1);
    // The status is 400 and not the function's 201, because a body that can't be parsed is
    // rejected before the call.
    EXPECT_EQ(ask("POST", url, "[1").httpStatus, 400);
    // The registration applies to the whole process, so it would otherwise remain for later tests.
    SetLocalService(nullptr);
}

} // namespace
