#pragma once

#include "messages/qpmsrtp.h"
#include "snmp_collector/collect_task.h"

#include <map>
#include <tuple>

// Real-time monitoring: clients watch a few indicators at short periods. Their requests, collect tasks and reports.

enum class EnClientKind : u32 {
    Session = 0,       // gets a report for each round, and shows by handshakes that it is there
    IPCommon = 2,      // gets one answer for all its resources
    IPCommonBatch = 4, // likewise
};

struct StRTPReqInfo {   // a resource and indicator group that a client watches; shared by session table and schedule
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
    std::chrono::steady_clock::time_point varReplyDeadline; // of an answer for all resources
    std::atomic<bool> bSuspended = false;
    std::atomic<bool> bStopMark = false; // the schedule drops it when it is due next
};
using RTPRecord = std::shared_ptr<StRTPReqInfo>;
using RTPRecordList = std::list<RTPRecord>;

struct StRTPClientKey { // a client of a session, whichever of its tasks has sent the command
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
    std::shared_ptr<const std::string> pMibIndex; // that its OIDs are made with
};

struct StRTPCollectTask : StAnswerPart { // the schedule's entry for one request record
    refl::CDateTime varNextCollectTime = MAX_VARDBDATE;
    RTPRecord pReqInfo;
    std::shared_ptr<StRTPCollectRes> pCollectRes;
    std::atomic<u32> uPushCount = 0; // rounds that have not ended
    bool bOneSecond = false;         // a round reads one sample for each second of the period
    bool bAnswered = false;          // the last round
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
        std::uint16_t object; // place in the resource's objects
        StSnmpValue value;
    };
    std::map<refl::CDateTime, std::vector<Sample>> mapOneSecValues; // by the time of the sample
    const Counted pushed;
};
using RTPRoundPtr = std::shared_ptr<StRTPCollectRound>;

namespace CRTPCommonFunctions {

void sendMsgtoRTPSchedulingTask(RTPTaskList); // they are polled from now on

bool isReachable(const StDeviceInfo&); // else nothing is sent

// One entry of a report: the resource, and why it has no values.
qPMSRTP::QAsnResData& addResData(qPMSRTP::QAsnRTPDataRpt&, const StRTPReqInfo&, refl::CDateTime, u32 code);

// To the client, or to the answer that is being put together for it; that ends the request.
void sendRTPreport(StRTPReqInfo&, const qPMSRTP::QAsnRTPDataRpt&);
void processErrorRTPData(StRTPReqInfo&, refl::CDateTime, u32 code);

} // namespace CRTPCommonFunctions
