#pragma once

#include "messages/qpmsrtp.h"
#include "snmp_collector/collect_task.h"

#include <map>
#include <tuple>

// Real-time monitoring: clients watch a few indicators at short intervals. Their requests, collect tasks and reports.

enum class EnClientKind : u32 {
    Session = 0,       // gets a report for each round, and sends handshakes
    IPCommon = 2,      // gets a single answer for all its resources
    IPCommonBatch = 4, // the same
};

// A resource and indicator group that a client watches; shared by the session table and the schedule.
struct StRTPReqInfo {
    u32 nRequestId = 0; // the session
    std::string strResID, strResName;
    CSharedRecord<std::string> strMibIndex{std::string()}; // may change while the resource is watched
    u32 uNeID = 0;
    int nMainType = 0, nSubType = 0;
    u32 ulPeriod = 10; // seconds
    u32 ulIndiGroupID = 0;
    std::list<u32> lstIndiID;
    StReceiverIdentity oClient;
    EnClientKind uClientKind = EnClientKind::Session;
    std::chrono::steady_clock::time_point varReplyDeadline; // for clients that get a single answer
    std::atomic<bool> bSuspended = false;
    std::atomic<bool> bStopMark = false; // the schedule removes it when it is next due
};
using RTPRecord = std::shared_ptr<StRTPReqInfo>;
using RTPRecordList = std::list<RTPRecord>;

struct StRTPClientKey { // the client of a session, whichever of its tasks has sent the command
    u32 nRequestId = 0;
    StReceiverIdentity oClient;

    auto key() const {
        return std::tie(oClient.procHandle, oClient.procId, oClient.deskId, oClient.taskMgrId, nRequestId);
    }
    friend bool operator<(const StRTPClientKey& a, const StRTPClientKey& b) { return a.key() < b.key(); }
    friend bool operator==(const StRTPClientKey& a, const StRTPClientKey& b) { return a.key() == b.key(); }
};
inline StRTPClientKey clientOf(const StRTPReqInfo& record) { return {record.nRequestId, record.oClient}; }

struct StRTPCollectRes : StBaseRes {
    std::shared_ptr<const std::string> pMibIndex; // the one that its OIDs were created with
};

struct StRTPCollectTask : StAnswerPart { // the schedule's entry for a request record
    refl::CDateTime varNextCollectTime = MAX_VARDBDATE;
    RTPRecord pReqInfo;
    std::shared_ptr<StRTPCollectRes> pCollectRes;
    std::atomic<u32> uPushCount = 0; // number of rounds in progress
    bool bOneSecond = false;         // a round reads a sample for each second of the period
    bool bAnswered = false;          // whether the last round was answered
};
using RTPTask = std::shared_ptr<StRTPCollectTask>;
using RTPTaskList = std::list<RTPTask>;

struct StRTPCollectRound : StBaseRound {
    explicit StRTPCollectRound(RTPTask task)
        : pCollectTask(std::move(task)),
          pCollectRes(pCollectTask->pCollectRes),
          pushed(pCollectTask->uPushCount) {}
    const RTPTask pCollectTask;
    const std::shared_ptr<StRTPCollectRes> pCollectRes;
    struct Sample {
        std::uint16_t object; // position in the resource's objects
        StSnmpValue value;
    };
    std::map<refl::CDateTime, std::vector<Sample>> mapOneSecValues; // by the time of the sample
    const Counted pushed;
};
using RTPRoundPtr = std::shared_ptr<StRTPCollectRound>;

namespace CRTPCommonFunctions {

void sendMsgtoRTPSchedulingTask(RTPTaskList); // starts polling them

bool isReachable(const StDeviceInfo&); // otherwise nothing is sent

// An entry of a report: the resource, and why it has no values.
qPMSRTP::QAsnResData& addResData(qPMSRTP::QAsnRTPDataRpt&, const StRTPReqInfo&, refl::CDateTime, u32 code);

// Sends it to the client, or adds it to the single answer, which ends the request.
void sendRTPreport(StRTPReqInfo&, const qPMSRTP::QAsnRTPDataRpt&);
void processErrorRTPData(StRTPReqInfo&, refl::CDateTime, u32 code);

} // namespace CRTPCommonFunctions
