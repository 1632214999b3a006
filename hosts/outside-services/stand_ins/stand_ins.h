#pragma once

// Simulates the other processes of the network-management system:
//
//   StandIns outside;                                           // all of them, with answers from the inventory
//   StandIns server({{3010, 0x7E4D, answers<Request>(devices)}, // or what a test needs
//                    {3010, 33209}});                           // accepted without an answer, for take()
//   const CmdMSG report = server.take(33209);
#include "asnkit/asnkit.h"
#include "zarvo_taskmgr/message_bus.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// Returns the body of the answer; nullopt: there is no answer, and the sender waits until its time-out.
using Handler = std::function<std::optional<std::string>(const CmdMSG&)>;

// Turns a function from one message class to another into a handler. Invalid requests get no answer.
template <class Request, class Function> Handler answers(Function function) {
    return [function = std::move(function)](const CmdMSG& msg) -> std::optional<std::string> {
        Request request;
        std::string body;
        if (!AsnDecode(request, msg.body) || !AsnEncode(function(request), body)) return {};
        return body;
    };
}

struct Service {
    u16 process;
    u32 cmdCode;
    Handler handler = {}; // empty: the command is accepted without an answer
};

// The services of the system. A later row replaces an earlier one with the same process and code, so tests can add
// their own. One process can be omitted if the test simulates it itself.
ZARVO_API std::vector<Service> outsideServices(u16 without = 0);

class ZARVO_API StandIns {
public:
    // std::system_error: one of the processes is already running.
    explicit StandIns(const std::vector<Service>& = outsideServices());
    ~StandIns();
    StandIns(const StandIns&) = delete;
    StandIns& operator=(const StandIns&) = delete;

    CmdMSG take(u32 cmdCode);           // the first one that was not taken yet; throws if none arrives within a minute
    bool send(u16 fromProcess, CmdMSG); // false: the receiver isn't running
    MessageBus::Outcome ask(u16 fromProcess, CmdMSG, CmdMSG& answer, std::chrono::seconds timeout);

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};
