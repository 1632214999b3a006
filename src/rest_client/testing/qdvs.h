#pragma once

#include "files/testing/file_server.h"

#include <json/value.h>

#include <cstdio>
#include <fstream>
#include <string>
#include <vector>

// The remote PM system: a real HTTPS server that answers as it is told. It is the platform's REST gateway too, so there
// is one for the whole process, with an installation, certificates and a login of its own.
class Qdvs {
public:
    static Qdvs& instance();

    void willAnswer(const std::string& body, int status = 200); // one request; answers wait in a queue
    void willStall(int seconds);
    void willCut(const std::string& body, int bytes); // the connection ends behind that many
    std::vector<Json::Value> takeRequests();          // method, path, body, headers, client; since the last call
    std::string url() const { return "https://127.0.0.1:" + std::to_string(m_port); }

    const TestRoot root;
    const std::string user = "nms", password = "pass\"w\\ord";

private:
    Qdvs();
    ~Qdvs();
    void tell(const Json::Value& answer);

    std::FILE* m_server = nullptr;
    int m_port = 0;
    std::ifstream m_requests;
};
