#pragma once

// Command messages between processes.
#include "zarvo_taskmgr/cmd_msg.h"

#include <chrono>
#include <functional>
#include <memory>
#include <stop_token>

// The application manager has one; a stand-in for other processes makes its own.
class ZARVO_API MessageBus {
public:
    static constexpr std::size_t maxBody = 16 << 20; // bytes: requests for tens of thousands of collections

    // Process 0 can ask and be answered, but nobody can call it. std::system_error: address in use, or no safe
    // directory.
    MessageBus(CProcID self, std::function<void(ZarvoCmdMSG)> onRequest);
    ~MessageBus();
    MessageBus(const MessageBus&) = delete;
    MessageBus& operator=(const MessageBus&) = delete;
    void addAddress(CProcID); // this process can be reached there too; std::system_error: in use

    bool send(ZarvoCmdMSG);                  // false: nobody there
    bool isThere(CProcID);                   // this very instance, also 0
    void refuse(const ZarvoCmdMSG& request); // nobody serves it here: the asker need not wait

    enum class Outcome { answered, noAnswer, notSent };
    Outcome ask(ZarvoCmdMSG request, ZarvoCmdMSG& answer, std::chrono::seconds timeout);

    // Several requests in flight at once. One thread waits for all their answers, or those who ask are called back.
    class ZARVO_API Exchange {
    public:
        explicit Exchange(MessageBus&);
        ~Exchange(); // gives up what is awaited
        Exchange(const Exchange&) = delete;
        Exchange& operator=(const Exchange&) = delete;

        struct Result {
            Outcome outcome;
            ZarvoCmdMSG answer; // its dstCmdHandle is the srcCmdHandle of the request, whatever the outcome
        };
        // With a callback a request is patient: until its time-out it is sent again to a process that has started anew,
        // so it must do no harm twice.
        using Answered = std::function<void(Result)>;
        void ask(ZarvoCmdMSG request, std::chrono::seconds timeout, Answered = {});
        std::optional<Result> next();          // one for each request, as they come in; empty after the last one
        void callBack(const std::stop_token&); // for any number of threads; who still waits at the end gets no answer

    private:
        friend class MessageBus;
        struct Impl;
        std::unique_ptr<Impl> m_impl;
    };

    // Whether the settings let the sender give this command; they can limit processes on other hosts. The log tells of
    // refusals.
    static bool mayCommand(const ZarvoCmdMSG&);

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};
