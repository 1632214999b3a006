#include "zarvo_taskmgr/cmd_msg.h"

#include <utility>

namespace {

constexpr std::size_t kHeaderSize = 50;
constexpr u32 kLengthSurplus = 2; // the length field is the length of the body plus two

// All fields of the header with their offsets, for writing and reading.
template <class Header, class Length, class Visit> void forEachField(Header& header, Length& length, Visit visit) {
    visit(0, header.version);
    visit(4, header.userId);
    visit(8, header.srcDeskId);
    visit(10, header.dstDeskId);
    visit(12, header.srcProcHandle);
    visit(14, header.dstProcHandle);
    visit(16, header.srcProcId);
    visit(18, header.dstProcId);
    visit(20, header.cmdCode);
    visit(24, header.frameType);
    visit(38, header.srcCmdHandle);
    visit(40, header.dstCmdHandle);
    visit(44, length);
    visit(48, header.srcTaskMgrId);
    visit(49, header.dstTaskMgrId);
}

} // namespace

ZarvoCmdMSG::ZarvoCmdMSG(u32 cmdCode, CProcID to, std::string data) : body(std::move(data)) {
    header.srcDeskId = ZarvoGetDeskId();
    header.srcProcId = ZarvoGetProcId();
    header.srcProcHandle = ZarvoGetProcHandle();
    header.dstProcId = to.procId;
    header.dstProcHandle = to.procHandle;
    header.cmdCode = cmdCode;
}

ZarvoCmdMSG ZarvoCmdMSG::answer(std::string data, u16 taskId) const {
    ZarvoCmdMSG reply;
    reply.header = {.srcDeskId = ZarvoGetDeskId(),
                    .dstDeskId = header.srcDeskId,
                    .srcProcHandle = ZarvoGetProcHandle(),
                    .dstProcHandle = header.srcProcHandle,
                    .srcProcId = header.dstProcId,
                    .dstProcId = header.srcProcId,
                    .cmdCode = header.cmdCode,
                    .frameType = FrameType::answer,
                    .srcCmdHandle = taskId,
                    .dstCmdHandle = header.srcCmdHandle,
                    .srcTaskMgrId = header.dstTaskMgrId,
                    .dstTaskMgrId = header.srcTaskMgrId};
    reply.body = std::move(data);
    reply.m_returnAddress = m_returnAddress;
    return reply;
}

bool ZarvoCmdMSG::isInternal() const noexcept { return m_returnAddress.empty(); }

std::string ZarvoCmdMSG::toWire() const {
    std::string wire;
    wire.reserve(kHeaderSize + body.size());
    wire.resize(kHeaderSize);
    const auto length = static_cast<u32>(body.size() + kLengthSurplus);
    forEachField(header, length, [&](std::size_t offset, auto value) {
        const auto number = static_cast<u32>(value);
        for (std::size_t i = 0; i < sizeof value; ++i) wire[offset + i] = static_cast<char>(number >> 8 * i);
    });
    return wire += body;
}

std::optional<ZarvoCmdMSG> ZarvoCmdMSG::fromWire(std::span<const std::byte> wire) {
    if (wire.size() < kHeaderSize) return {};
    ZarvoCmdMSG msg;
    u32 length = 0;
    forEachField(msg.header, length, [&]<class T>(std::size_t offset, T& value) {
        u32 number = 0;
        for (std::size_t i = 0; i < sizeof value; ++i) number |= std::to_integer<u32>(wire[offset + i]) << 8 * i;
        value = static_cast<T>(number);
    });
    const auto body = wire.subspan(kHeaderSize);
    const auto type = msg.header.frameType;
    if (msg.header.version != CmdHeader{}.version || (type != FrameType::request && type != FrameType::answer) ||
        length < kLengthSurplus || length - kLengthSurplus != body.size())
        return {};
    msg.body.assign(reinterpret_cast<const char*>(body.data()), body.size());
    return msg;
}
