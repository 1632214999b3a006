#pragma once

#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_taskmgr/message_bus.h"

#include <asnkit/asnkit.h>
#include <boost/asio/thread_pool.hpp>
#include <condition_variable>
#include <functional>
#include <gtest/gtest.h>
#include <list>
#include <mutex>
#include <set>

// Simulates the PM server. It returns the installation's devices to remote collectors; other requests are for the test.
class PmServer {
public:
    explicit PmServer(CProcID collector, CProcID self = {3010, 0}); // sends its commands to this collector
    ~PmServer();

    template <class Response, class Request> Response ask(u32 command, const Request& request) {
        auto response = tryToAsk<Response>(command, request);
        EXPECT_TRUE(response);
        return response.value_or(Response());
    }
    template <class Response, class Request> std::optional<Response> tryToAsk(u32 command, const Request& request) {
        ZarvoCmdMSG answer;
        const auto outcome = m_bus.ask(command_(command, AsnType(request).encoded()), answer, std::chrono::seconds(20));
        Response response;
        if (outcome != MessageBus::Outcome::answered || !AsnDecode(response, answer.body)) return {};
        return response;
    }
    template <class Request> void tell(u32 command, const Request& request) {
        tellBytes(command, AsnType(request).encoded());
    }
    void tellBytes(u32 command, std::string body) { EXPECT_TRUE(m_bus.send(command_(command, std::move(body)))); }
    ZarvoCmdMSG nextRequest(std::chrono::seconds patience = std::chrono::seconds(30));
    // Refuses queries of remote collectors while this returns true for their devices.
    void refuseDevices(std::function<bool(const std::set<int>& devIds)> isUnavailable);

private:
    ZarvoCmdMSG command_(u32 code, std::string body) const;
    void returnDevices(ZarvoCmdMSG request);

    const CProcID m_collector, m_self;
    std::mutex m_lock;
    std::condition_variable m_arrived;
    std::list<ZarvoCmdMSG> m_requests;
    std::function<bool(const std::set<int>&)> m_isUnavailable;
    boost::asio::thread_pool m_inventory{8}; // may wait for the database
    MessageBus m_bus;
};
