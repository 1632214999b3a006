#pragma once

#include <json/value.h>

#include <functional>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

// The platform's REST gateway. It answers from the inventory of the installation, unless a test provides the answers.
class RestServer {
public:
    struct Request {
        std::string method, url;
        Json::Value body;
    };
    using Service = std::function<std::pair<int, Json::Value>(const Request&)>;

    static RestServer& instance();
    void answerWith(Service); // null: from the inventory. Also deletes the recorded requests
    std::vector<Request> requests() const;

private:
    RestServer();
    std::pair<int, Json::Value> answer(const Request&);

    mutable std::mutex m_lock;
    Service m_service;
    std::vector<Request> m_requests;
};
