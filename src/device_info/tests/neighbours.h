/*
 * Lets a test play the other processes on the message bus. The fixture enters the environment of
 * process 3011 and afterwards resets the REST answers and destroys the manager. A Neighbour
 * records each request it decodes and replies with the result of its current service function,
 * which a test can replace between calls.
 */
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

// Another process. A function creates its answers from the requests.
template <class Request, class Answer> class Neighbour {
public:
    using Service = std::function<Answer(const Request&)>;

    Neighbour(u16 procId, Service service) : m_service(std::move(service)) {
        // A message can arrive before make_unique returns. answer() then waits for this lock, so
        // it finds m_bus set.
        std::lock_guard lock(m_lock);
        m_bus = std::make_unique<MessageBus>(CProcID{procId, 0}, [this](const CmdMSG& message) { answer(message); });
    }
    void answerWith(Service service) {
        std::lock_guard lock(m_lock);
        m_service = std::move(service);
    }
    std::vector<Request> requests() const {
        std::lock_guard lock(m_lock);
        return m_requests;
    }

private:
    void answer(const CmdMSG& message) {
        Request request;
        EXPECT_TRUE(AsnDecode(request, message.body));
        std::unique_lock lock(m_lock);
        m_requests.push_back(request);
        // The copy runs without the lock, so a slow service doesn't block requests() or
        // answerWith().
        const Service service = m_service;
        lock.unlock();
        std::string body;
        EXPECT_TRUE(AsnEncode(service(request), body));
        m_bus->send(message.answer(body, 0));
    }

    mutable std::mutex m_lock;
    Service m_service;
    std::vector<Request> m_requests;
    // Declared last and so destroyed first, while the members that its callback uses still exist.
    std::unique_ptr<MessageBus> m_bus;
};
