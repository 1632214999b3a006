#pragma once

// Command messages between processes.
#include "zarvo_taskmgr/cmd_msg.h"

#include <chrono>
#include <functional>
#include <memory>

class ZARVO_API MessageBus { // the application manager has one; a stand-in makes its own
public:
    MessageBus(CProcID self, std::function<void(ZarvoCmdMSG)> onRequest); // std::system_error: address in use
    ~MessageBus();
    MessageBus(const MessageBus&) = delete;
    MessageBus& operator=(const MessageBus&) = delete;

    bool send(ZarvoCmdMSG); // false: nobody there
    enum class Outcome { answered, noAnswer, notSent };
    Outcome ask(ZarvoCmdMSG request, ZarvoCmdMSG& answer, std::chrono::seconds timeout);

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};
