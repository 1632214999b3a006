#pragma once

// The command message. Tasks receive it from the same process and from others.
#include "zarvo_taskmgr/process.h"

#include <cstddef>
#include <optional>
#include <span>
#include <string>

enum class FrameType : u8 { request = 6, answer = 7 };

struct CmdHeader {
    u8 version = 10;
    u32 userId = 0; // used for the operation log
    u16 srcDeskId = 0, dstDeskId = 0;
    u16 srcProcHandle = 0, dstProcHandle = 0;
    u16 srcProcId = 0, dstProcId = 0;
    u32 cmdCode = 0;
    FrameType frameType = FrameType::request;
    u16 srcCmdHandle = 0, dstCmdHandle = 0; // id of a task or request; for internal messages the static task
    u8 srcTaskMgrId = 0, dstTaskMgrId = 0;
};

class ZARVO_API ZarvoCmdMSG { // has value semantics: copy it to answer later
public:
    ZarvoCmdMSG() = default;
    ZarvoCmdMSG(u32 cmdCode, CProcID to, std::string body); // a request with the ids of this process
    ZarvoCmdMSG answer(std::string body, u16 taskId) const;

    CmdHeader header;
    std::string body;                 // BER, or the raw data of an internal message
    bool isInternal() const noexcept; // created in this process, never sent to others

    std::string toWire() const;
    static std::optional<ZarvoCmdMSG> fromWire(std::span<const std::byte>); // empty: malformed

private:
    friend class MessageBus;
    friend class ZarvoTaskMgr;
    std::string m_returnAddress; // set by the bus, never taken from the header
};
using CmdMSG = ZarvoCmdMSG;
