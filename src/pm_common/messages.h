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
bool sendInternalMsg(std::string data, u16 receiver, u32 cmdCode, u16 taskMgr);
// 0: the receiver is running and the message is on its way. Never waits.
int sendExternalReqMsg(const AsnType&, const StReceiverIdentity&, const _StSenderIdentity&);

} // namespace CPMSCommonFunctions

// True: the receiver has the object or will have it. False: it never will, and the caller's pointer is the last one.
template <class T> bool sendInternalObject(std::shared_ptr<T> object, u16 receiver, u32 cmdCode, u16 taskMgr) {
    std::string token = HandOverTable::put(std::move(object), typeid(T));
    if (CPMSCommonFunctions::sendInternalMsg(token, receiver, cmdCode, taskMgr)) return true;
    HandOverTable::drop(token);
    return false;
}

// Null for a token that is unknown, taken or of another type, and in a message from another process.
template <class T> std::shared_ptr<T> takeObject(const ZarvoCmdMSG& msg) {
    return msg.isInternal() ? std::static_pointer_cast<T>(HandOverTable::take(msg.body, typeid(T))) : nullptr;
}

class ZARVO_API CPMSCommunicator {
public:
    static CPMSCommunicator* getInstance();
    // True without an answer: none came in time, the peer refused, or the process ends. False: nobody is there.
    bool sendSyncMsg(CmdMSG request, std::unique_ptr<CmdMSG>& answer, std::chrono::seconds timeout);
    // The same for questions that need not be asked: not of a process that has been silent, but now and then.
    bool askNeighbour(CmdMSG request, std::unique_ptr<CmdMSG>& answer, std::chrono::seconds timeout);
    bool sendAsyncMsg(CmdMSG message);
};
