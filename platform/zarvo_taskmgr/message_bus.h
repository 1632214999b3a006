#pragma once

// Command messages between processes.
#include "zarvo_taskmgr/cmd_msg.h"

#include <chrono>
#include <functional>
#include <memory>
#include <stop_token>

// The application manager has one. Programs that simulate other processes create their own.
class ZARVO_API MessageBus {
public:
    static constexpr std::size_t maxBody = 16 << 20; // bytes; enough for requests with tens of thousands of collections

    // Process 0 can send requests and get answers, but it can't receive requests. std::system_error: the address is in
    // use, or the bus directory isn't safe.
    MessageBus(CProcID self, std::function<void(ZarvoCmdMSG)> onRequest);
    ~MessageBus();
    MessageBus(const MessageBus&) = delete;
    MessageBus& operator=(const MessageBus&) = delete;
    void addAddress(CProcID); // adds a second address for this process; std::system_error: it is in use

    bool send(ZarvoCmdMSG);                  // false: the receiver isn't running
    bool isThere(CProcID);                   // exactly this instance, even if it is 0
    void refuse(const ZarvoCmdMSG& request); // notifies the sender that no task handles it, so that it doesn't wait

    enum class Outcome { answered, noAnswer, notSent };
    Outcome ask(ZarvoCmdMSG request, ZarvoCmdMSG& answer, std::chrono::seconds timeout);

    // Several requests in flight at once. Either one thread waits for all answers, or callbacks are used.
    class ZARVO_API Exchange {
    public:
        explicit Exchange(MessageBus&);
        ~Exchange(); // discards the answers that have not arrived
        Exchange(const Exchange&) = delete;
        Exchange& operator=(const Exchange&) = delete;

        struct Result {
            Outcome outcome;
            ZarvoCmdMSG answer; // its dstCmdHandle is always the srcCmdHandle of the request
        };
        // A request with a callback is sent again if, before the time-out, the receiver restarts or the connection to
        // its host is interrupted. So handling it twice must do no harm.
        using Answered = std::function<void(Result)>;
        void ask(ZarvoCmdMSG request, std::chrono::seconds timeout, Answered = {});
        std::optional<Result> next(); // one for each request, in order of arrival; empty after the last one
        // Runs callbacks, in any number of threads; when stopped, waiting requests end without an answer.
        void callBack(const std::stop_token&);

    private:
        friend class MessageBus;
        struct Impl;
        std::unique_ptr<Impl> m_impl;
    };

    // Whether the settings allow the sender to send this command. They can restrict processes on other hosts. Refusals
    // are logged.
    static bool mayCommand(const ZarvoCmdMSG&);

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};
