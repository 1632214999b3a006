#pragma once

// Sending and answering command messages.
#include "asnkit/asnkit.h"
#include "zarvo_taskmgr/hand_over.h"
#include "zarvo_taskmgr/task.h"

#include <typeinfo>

struct StReceiverIdentity {
    u32 cmdCode = 0;
    u16 procId = 0, procHandle = 0, deskId = 0, cmdHandle = 0;
    u8 taskMgrId = 0;
};
struct _StSenderIdentity {
    u16 procId = 0, procHandle = 0, deskId = 0, cmdHandle = 0;
    u8 taskMgrId = 0;
};
using StSenderIdentity = _StSenderIdentity;

// For reports that follow a request.
ZARVO_API StReceiverIdentity replyAddress(const ZarvoCmdMSG& request, u32 cmdCode);

namespace ZARVO_API CPMSCommonFunctions {

bool checkUserRightAndTrustDomain(const CmdMSG*); // whether the sender is allowed to send this command
void sendResponseMsg(ZarvoTask*, const AsnType& response, const CmdMSG* request);
// To a static task of the manager, or with receiver 0 to a new task that handles the command.
bool sendInternalMsg(std::string data, u16 receiver, u32 cmdCode, u16 taskMgr = 0);
// 0: the receiver is running and the message is on its way. Never waits.
int sendExternalReqMsg(const AsnType&, const StReceiverIdentity&, const _StSenderIdentity&);

} // namespace CPMSCommonFunctions

// True: the receiver has got the object, or will get it. False: it never will, and only the caller has a pointer to it.
template <class T> bool sendInternalObject(std::shared_ptr<T> object, u16 receiver, u32 cmdCode, u16 taskMgr = 0) {
    std::string token = HandOverTable::put(std::move(object), typeid(T));
    if (CPMSCommonFunctions::sendInternalMsg(token, receiver, cmdCode, taskMgr)) return true;
    HandOverTable::drop(token);
    return false;
}

// Null if the token is unknown, has been used or has another type, and for messages from other processes.
template <class T> std::shared_ptr<T> takeObject(const ZarvoCmdMSG& msg) {
    return msg.isInternal() ? std::static_pointer_cast<T>(HandOverTable::take(msg.body, typeid(T))) : nullptr;
}

class ZARVO_API CPMSCommunicator {
public:
    static CPMSCommunicator* getInstance();
    // True without an answer: there was a time-out, the peer refused, or the process is stopping. False: the peer isn't
    // running.
    bool sendSyncMsg(CmdMSG request, std::unique_ptr<CmdMSG>& answer, std::chrono::seconds timeout);
    // For requests that can be skipped: a process that didn't respond recently only gets one occasionally.
    bool askNeighbour(CmdMSG request, std::unique_ptr<CmdMSG>& answer, std::chrono::seconds timeout);
    bool sendAsyncMsg(CmdMSG message);
};
