#include "pm_common/messages.h"

#include "common/result_codes.h"
#include "tracelog/tracelog.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/silent_neighbours.h"

#include <utility>

StReceiverIdentity replyAddress(const ZarvoCmdMSG& request, u32 cmdCode) {
    const auto& header = request.header;
    return {.cmdCode = cmdCode,
            .procId = header.srcProcId,
            .procHandle = header.srcProcHandle,
            .deskId = header.srcDeskId,
            .cmdHandle = header.srcCmdHandle,
            .taskMgrId = header.srcTaskMgrId};
}

namespace CPMSCommonFunctions {

bool checkUserRightAndTrustDomain(const CmdMSG* msg) { return msg && MessageBus::mayCommand(*msg); }

void sendResponseMsg(ZarvoTask* task, const AsnType& response, const CmdMSG* request) {
    if (!task || !request || request->isInternal()) {
        LogProcess::Warn("A response without a task or a receiver was not sent");
        return;
    }
    std::string body; // may contain every collection of a large request
    if (!AsnEncode(response, body, MessageBus::maxBody)) {
        LogProcess::Error(rc::EncodeFailed, "The response to command " + std::to_string(request->header.cmdCode) +
                                                " cannot be encoded or is too long");
        return;
    }
    task->ZarvoCmdSendAnsFrameCB(request->answer(std::move(body), task->GetTaskID()));
}

bool sendInternalMsg(std::string data, u16 receiver, u32 cmdCode, u16 taskMgr) {
    CmdMSG msg(cmdCode, {ZarvoGetProcId(), ZarvoGetProcHandle()}, std::move(data));
    msg.header.dstCmdHandle = receiver;
    return ZarvoAppMgr::Instance()->ZarvoOutSendMsg(std::move(msg), taskMgr);
}

int sendExternalReqMsg(const AsnType& message, const StReceiverIdentity& receiver, const _StSenderIdentity& sender) {
    CmdMSG msg(receiver.cmdCode, {receiver.procId, receiver.procHandle}, {});
    if (!AsnEncode(message, msg.body, MessageBus::maxBody)) return rc::EncodeFailed;
    msg.header.dstDeskId = receiver.deskId;
    msg.header.dstCmdHandle = receiver.cmdHandle;
    msg.header.dstTaskMgrId = receiver.taskMgrId;
    msg.header.srcProcId = sender.procId;
    msg.header.srcProcHandle = sender.procHandle;
    msg.header.srcDeskId = sender.deskId;
    msg.header.srcCmdHandle = sender.cmdHandle;
    msg.header.srcTaskMgrId = sender.taskMgrId;
    return CPMSCommunicator::getInstance()->sendAsyncMsg(std::move(msg)) ? rc::Ok : rc::SendFailed;
}

} // namespace CPMSCommonFunctions

CPMSCommunicator* CPMSCommunicator::getInstance() {
    static CPMSCommunicator instance;
    return &instance;
}

bool CPMSCommunicator::sendSyncMsg(CmdMSG request, std::unique_ptr<CmdMSG>& answer, std::chrono::seconds timeout) {
    answer.reset();
    const auto bus = ZarvoAppMgr::Instance()->bus();
    if (!bus) return false;
    CmdMSG received;
    const auto outcome = bus->ask(std::move(request), received, timeout);
    if (outcome == MessageBus::Outcome::answered) answer = std::make_unique<CmdMSG>(std::move(received));
    return outcome != MessageBus::Outcome::notSent;
}

bool CPMSCommunicator::askNeighbour(CmdMSG request, std::unique_ptr<CmdMSG>& answer, std::chrono::seconds timeout) {
    static SilentNeighbours silent;
    answer.reset();
    bool isSent = false;
    silent.ask(std::to_string(request.header.dstProcId), timeout, [&](std::chrono::seconds patience) {
        isSent = sendSyncMsg(std::move(request), answer, patience);
        return answer != nullptr;
    });
    return isSent;
}

bool CPMSCommunicator::sendAsyncMsg(CmdMSG message) {
    const auto bus = ZarvoAppMgr::Instance()->bus();
    return bus && bus->send(std::move(message));
}
