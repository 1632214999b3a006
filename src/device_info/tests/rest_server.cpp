/*
 * Runs an HTTP server within the test process, on a loopback port that the system chooses, and
 * writes its address into the settings. One thread accepts connections, and a thread for each
 * connection reads requests, passes them to answer() and sends back the result. The mutex guards
 * the service and the recorded requests, because these threads share them with the running test.
 */
#include "rest_server.h"

#include "json_helpers/json_utils.h"
#include "pm_common/inventory.h"
#include "zarvo_sdk/node.h"
#include "zarvo_sdk/testing/test_root.h"

#include <boost/asio/ip/tcp.hpp>
#include <boost/beast.hpp>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>

namespace http = boost::beast::http;
using boost::asio::ip::tcp;

namespace {

// The installation's settings are read once, so they must contain the gateway's address before any test runs.
struct Gateway : testing::Environment {
    void SetUp() override { RestServer::instance(); }
};
[[maybe_unused]] const auto* const g_gateway = testing::AddGlobalTestEnvironment(new Gateway);

} // namespace

RestServer& RestServer::instance() {
    static auto* const server = new RestServer; // its threads never end
    return *server;
}

RestServer::RestServer() {
    static auto& context = *new boost::asio::io_context;
    // Port 0 lets the system pick a free port. The acceptor already listens when it is
    // constructed, so connections wait in its queue until the thread accepts them.
    static auto& acceptor = *new tcp::acceptor(context, {boost::asio::ip::address_v4::loopback(), 0});
    std::thread([this] {
        for (;;)
            std::thread([this, socket = acceptor.accept()]() mutable {
                boost::beast::flat_buffer buffer;
                boost::system::error_code closed;
                // A connection can carry many requests. The buffer outlives each of them, because
                // a read can fetch bytes of the next one, while the message has to be empty before
                // it is read into again.
                for (http::request<http::string_body> request; http::read(socket, buffer, request, closed), !closed;
                     request = {}) {
                    Json::Value body;
                    JsonUtils::ParseToJson(body, request.body());
                    const auto [status, answered] =
                        answer({std::string(request.method_string()), std::string(request.target()), body});
                    http::response<http::string_body> response(http::int_to_status(unsigned(status)), 11);
                    response.body() = answered.isString() ? answered.asString() : JsonUtils::ToText(answered);
                    response.prepare_payload();
                    http::write(socket, response, closed);
                }
            }).detach();
    }).detach();

    const TestRoot root;
    std::filesystem::create_directory(root / "etc");
    std::ofstream(root / "etc/platform.json")
        << R"({"restGateway": "http://127.0.0.1:)" << acceptor.local_endpoint().port() << "\"}";
    EXPECT_NE(ns_zarvosdk_wrap::GetIRBaseURL(), "") << "the settings were read before";
}

std::pair<int, Json::Value> RestServer::answer(const Request& request) {
    std::unique_lock lock(m_lock);
    // Recorded before it is answered, so a client that has its answer also finds its request in
    // requests(). The service runs on a copy and without the lock: it may block for long, and
    // requests() and answerWith() must still work meanwhile.
    m_requests.push_back(request);
    const Service service = m_service;
    lock.unlock();
    return service ? service(request) : inventory::answer(request.method, request.url, request.body);
}

void RestServer::answerWith(Service service) {
    std::lock_guard lock(m_lock);
    m_service = std::move(service);
    m_requests.clear();
}

std::vector<RestServer::Request> RestServer::requests() const {
    std::lock_guard lock(m_lock);
    return m_requests;
}
