#pragma once

#include "files/testing/file_server.h"

#include <json/value.h>

#include <cstdio>
#include <fstream>
#include <string>
#include <vector>

// The remote PM system: a real HTTPS server whose responses the test defines. It is also the platform's REST gateway,
// so there is only one in the process. It has its own installation, certificates and login.
class Qdvs {
public:
    static Qdvs& instance();

    void willAnswer(const std::string& body, int status = 200); // for one request; responses wait in a queue
    void willStall(int seconds);
    void willCut(const std::string& body, int bytes); // closes the connection after this many
    std::vector<Json::Value> takeRequests();          // method, path, body, headers, client; since the last call
    std::string url() const { return "https://127.0.0.1:" + std::to_string(m_port); }

    const TestRoot root;
    const std::string user = "nms", password = "pass\"w\\ord";

private:
    Qdvs();
    ~Qdvs();
    void send(const Json::Value& answer);

    std::FILE* m_server = nullptr;
    int m_port = 0;
    std::ifstream m_requests;
};
