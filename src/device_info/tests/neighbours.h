#pragma once

#include "asnkit/asnkit.h"
#include "dbgate/testing/installation.h"
#include "rest_server.h"
#include "tracelog/log_capture.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task.h"

// An installation with the SNMP collector's process on the bus.
class DeviceInfoTest : public testing::Test {
protected:
    DeviceInfoTest() { ZarvoAppMgr::Instance()->InitProcessEnv(3011); }
    ~DeviceInfoTest() override {
        RestServer::instance().answerWith(nullptr);
        ZarvoAppMgr::Destroy();
    }

    TestInstallation installation;
    LogCapture log;
};

// Another process, which answers each request with the message that a function makes of it.
template <class Request> class Neighbour {
public:
    template <class Answer> Neighbour(u16 procId, Answer answer) {
        std::lock_guard ready(m_lock);
        m_bus = std::make_unique<MessageBus>(CProcID{procId, 0}, [this, answer](CmdMSG message) {
            Request request;
            EXPECT_TRUE(AsnDecode(request, message.body));
            std::string body;
            EXPECT_TRUE(AsnEncode(answer(request), body));
            {
                std::lock_guard lock(m_lock);
                m_requests.push_back(request);
            }
            m_bus->send(message.answer(body, 0));
        });
    }
    std::vector<Request> requests() const {
        std::lock_guard lock(m_lock);
        return m_requests;
    }

private:
    mutable std::mutex m_lock;
    std::vector<Request> m_requests;
    std::unique_ptr<MessageBus> m_bus;
};
