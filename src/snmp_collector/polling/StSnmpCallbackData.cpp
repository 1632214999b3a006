/*
 * Takes one scheduled round from its request to its report. handleDataCollectionReq creates the
 * trip, ends it at once if the device is offline, the period is left out or the plan is missing,
 * and otherwise starts it. The overrides then build and send the packets, store the answers in the
 * MIB objects or in the round, and finish with a report, a failure or a copy of the round in the
 * schedule. The requests of a device share its holder, whose enContact tells them whether it still
 * answers.
 */
#include "snmp_collector/polling/StSnmpCallbackData.h"

#include "common/result_codes.h"
#include "loggers/pms_logger.h"
#include "messages/commands.h"
#include "pm_common/capabilities.h"
#include "pm_common/lsvs.h"
#include "pm_common/snmp_requests.h"
#include "pm_common/texts.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/polling/CDataCollectionHandler.h"
#include "snmp_collector/reports/CSnmpDataReportHandler.h"

using namespace CDataCollectionCommonFunctions;
using namespace std::chrono;

namespace {

// A space precedes each OID, so the text can be appended directly to a log message.
std::string oidsOf(const Pdu& pdu) {
    std::string text;
    for (const Vb& vb : pdu) text += ' ' + vb.get_printable_oid();
    return text;
}

// The entry is added before its value is converted, so a binding keeps its place in the series
// even if the conversion stores nothing. reportIntervals needs these places to assign values to
// indicators.
std::vector<StOidValue> clockSeries(const Pdu& pdu, int bitsType) {
    std::vector<StOidValue> series;
    for (const Vb& binding : pdu) {
        series.push_back({.strOid = binding.get_printable_oid()});
        GetValueFromVbForBITS(bitsType, binding, series.back().stValue);
    }
    return series;
}

void logDetails(const StCollectRound& round, const std::string& resId, const Pdu& pdu) {
    std::string text = "IP:" + round.pCollectRes->pDeviceInfo->get()->strDeviceIpAddress + ",   ResID:" + resId + ',';
    for (const Vb& binding : pdu) text += '\n' + printObjValue(binding, binding.get_printable_oid());
    LogProcess::ForceLog(3, "SNMP_Device", text);
}

// The virtual system that the resource belongs to; empty: none. Tests belong to the device itself.
std::string contextOf(const StCollectRes& resource, const _stPMCollectionInfo& collection) {
    // SLA resources have no virtual system, so neither lookup is made for them.
    if (isSla(resource)) return {};
    // A test that was sent with attributes is resolved from them. Other rounds, and tests whose
    // attribute list is empty, are looked up by group, NE and resource.
    const std::string context = resource.oTestReply && resource.oTestReply->cmdCode == cmd::TestWithAttributes &&
                                        !collection.oPMRes.lstExtAttr.empty()
                                    ? CHandleLSVSFeature::Instance()->getLSVSFromExtAttr(collection.oPMRes.lstExtAttr)
                                    : virtualSystemOf(collection.oCollectionIndex.ulIndiGroupID,
                                                      collection.oPMRes.uNeID, collection.oPMRes.strResID);
    if (!context.empty() && LogProcess::isInfoEnabled())
        LogProcess::Info("Need to handle LS/VS for" + collection.oPMRes.strResID);
    return context;
}

// Runs while the base class is being constructed, when m_collection doesn't exist yet, so it gets
// the collection from the round itself.
DeviceRoad roadTo(DevicePtr device, const StCollectRound& round) {
    const CollectionPtr collection = round.pCollectTask->pStPMCollection->get();
    return {std::move(device), collection->oCollectionIndex.ulIndiGroupID, contextOf(*round.pCollectRes, *collection)};
}

} // namespace

// The base takes its references through request.pRound before the request is moved into m_request.
// They stay valid because the move transfers the pointer and leaves the round where it is.
StSnmpCallbackData::StSnmpCallbackData(CDataCollectionHandler& handler, CSnmpMsgSchedule& schedule, CPPSnmp& session,
                                       StReqToSend request, DevicePtr device)
    : RoundTrip(*request.pRound, *request.pRound->pCollectRes, roadTo(std::move(device), *request.pRound),
                "CDataCollectionHandler::handleDataCollectionReq"),
      m_handler(handler),
      m_schedule(schedule),
      m_session(session),
      m_request(std::move(request)),
      m_collection(round().pCollectTask->pStPMCollection->get()),
      m_bitsType(CBitsConfigInterface::getInstance()->getBITSType(m_collection->oCollectionIndex.ulIndiGroupID)) {
    // The target of the NE channel keeps its own timing. Without an address there is no target to
    // change.
    if (m_road.overNeChannel || !m_road.target) return;
    m_road.target->set_timeout(m_request.settings.timeout);
    m_road.target->set_retry(m_request.settings.retries);
}

// Queues a copy of the round. The mark for a repeat is inherited: once it is set, a later copy
// keeps it even if afterTimeout is false, so a round can't be repeated after timeouts without end.
void StSnmpCallbackData::pushAgain(bool afterTimeout) {
    auto again = std::make_shared<StCollectRound>(round(), round().uiReqType);
    again->bTimeoutRetried = afterTimeout || round().bTimeoutRetried;
    m_schedule.pushSnmpReq(std::move(again));
}

// ---- sending

bool StSnmpCallbackData::isThere() const { return device().enContact == StDeviceReqHolder::Answers; }

// The contact is reset before the copy is queued, since isThere() accepts no state but Answers and
// another worker may take the copy immediately.
void StSnmpCallbackData::startAgain() {
    device().enContact = StDeviceReqHolder::Answers;
    pushAgain(false);
}

CDataCollectionCommonFunctions::StPduRequest StSnmpCallbackData::request() const {
    return {.resource = m_resource,
            .device = *m_road.device,
            .mibIndex = m_collection->oPMRes.strMibIndex,
            .granularity = round().pCollectTask->uCollectPeriod,
            .context = m_road.context,
            .mend = round().pCollectRes->pMendPara.get(),
            .isMending = round().uiReqType == EnReqType::Mending};
}

// The order matters: an SLA resource gets SLA packets even if its group has a clock type.
u32 StSnmpCallbackData::createPackets(const StPduRequest& request, PacketList& packets) {
    if (isSla(m_resource)) return createSLAPduToSend(request, m_collection->oCollectionIndex.ulIndiGroupID, packets);
    return m_bitsType != 0 ? createPduForBITS(request, packets) : createPduToSend(request, packets);
}

int StSnmpCallbackData::send(const Pdu& pdu, const SnmpTarget& target, DeviceRoad::Answered answered) {
    return m_road.get(m_session, pdu, target, std::move(answered));
}

// ---- receiving

void StSnmpCallbackData::packetIsBack(int reason, int status, const Pdu& pdu) {
    // Whatever isn't a timeout counts as contact, including a refusal with an error status,
    // because the device must have been reachable to refuse.
    device().enContact = reason == snmp::Timeout ? StDeviceReqHolder::Silent : StDeviceReqHolder::Answers;
    if (reason != snmp::Timeout) device().lastHeard = steady_clock::now();
    if (status == 0) {
        if (CSnmpDataReportHandler::getInstance().isDetailLogEnabled()) logDetails(round(), resId(), pdu);
    } else if (LogProcess::isDebugEnabled()) { // only in the debug log, because a silent device would fill the log
        // If the packet was answered, the status comes from the PDU. Otherwise it is the reason
        // for which no answer arrived.
        const bool isRefused = reason == snmp::Answered;
        LogProcess::Debug((isRefused ? "Receiving synchronous message has pdu errors. ResID:"
                                     : "Receiving synchronous message has errors. ResID:") +
                          resId() + (isRefused ? ",nPduError ErrorCode is " : ",nReason ErrorCode is ") +
                          std::to_string(status) + ", Error Description is  " + getErrorMsg(status) +
                          ". The oids are as given below" + oidsOf(pdu));
    }
}

bool StSnmpCallbackData::takeValues(const Pdu& pdu, std::span<const std::uint16_t> objects) {
    if (m_bitsType == 0) return RoundTrip::takeValues(pdu, objects);
    // The series is stored under the first object that was asked for, since reportIntervals uses
    // this key as the place of its first value. `objects` must not be empty. A later answer with
    // the same first object replaces the series.
    auto& answer = round().lstBitsValues[objects.front()];
    answer = clockSeries(pdu, m_bitsType);
    return !answer.empty();
}

bool StSnmpCallbackData::takeValue(const Vb& binding, StSnmpValue value, std::size_t object) {
    // False if no waiting MIB object took the value, which is also the result for a binding that
    // contains the record time.
    return m_handler.updateReceivedVb(round(), binding.get_oid(), std::move(value), object);
}

u32 StSnmpCallbackData::noMatch() const { return rc::NoMatch; }

// ---- the end

bool StSnmpCallbackData::isRepeated() {
    const u32 devId = device().uiDevId;
    // The first timeout of a round leads to a repeat if the settings allow it; the next one, or
    // the first without this setting, takes the device offline.
    if (m_request.settings.repeatAfterTimeout && !round().bTimeoutRetried) {
        CPMSLogger::writeLog(
            {EnLogLevel::Info},
            "DEVICE TIME OUT in SNMP CALL BACK  first time Device Id = %u Again Retry for same interval", devId);
        // The samples must be restored before the copy is queued, because another worker could
        // otherwise store new values first, and these would be overwritten.
        forgetSamples();
        pushAgain(true);
        return true;
    }
    CPMSLogger::writeLog({EnLogLevel::Warn}, "DEVICE TIME OUT in SNMP CALL BACK  Device Id = %u", devId);
    CSnmpDeviceInfo::getInstance().setDevStatus(devId, false);
    device().enContact = StDeviceReqHolder::Unknown; // its other requests end immediately, without a packet
    // Tests don't count, so testing a silent device leaves its timeout counter unchanged.
    if (round().uiReqType != EnReqType::Test) ++device().uiTimeouts;
    return false;
}

// The samples of this period will be read again. They must be compared with those of the last period.
void StSnmpCallbackData::forgetSamples() {
    CSnmpMibObjList& list = *m_resource.pMibObjList;
    // addReportToDB evaluates the samples under the same lock, so it can't see a list that is half
    // restored.
    const std::lock_guard lock(list.m_lock);
    // If the last period gave 100 and this one 160, the current value becomes 100 again, and a
    // repeat that reads 170 is compared with 100, not with 160. Objects that weren't answered have
    // no new sample to undo.
    for (const std::uint16_t object : m_answered) list.objects[object].stCurValue = list.objects[object].stPrevValue;
}

void StSnmpCallbackData::handleReport() {
    StCollectTask& task = *round().pCollectTask;
    const refl::CDateTime now = CollectClock::instance().now();
    // Copied before answered() changes it, since the difference gives the time of the previous
    // answer. With a collect time of 10:15:00, an answer at 10:15:20 and the previous one at
    // 10:15:05, 15 seconds are subtracted from now, which gives 10:15:05. This is after 10:15:00,
    // so the round counts as a first collection. A previous answer at 10:00:10 wouldn't have this
    // effect.
    const auto lastResponse = task.lastResponse;
    task.answered<seconds>(minutes(task.uCollectPeriod));
    // If a late round of the last period ended in this one, the increase since then doesn't belong to one period.
    if (round().uiReqType == EnReqType::Ordinary &&
        now - ceil<milliseconds>(task.lastResponse - lastResponse) > round().varCollectTime)
        m_resource.bFirstCollection = true;
    if (m_bitsType != 0)
        m_handler.handleBITSDataReport(round(), m_bitsType);
    else
        m_handler.handleDataReport(round());
}

void StSnmpCallbackData::reportFailure(u32 result) {
    // bTimeoutRetried also limits this repeat: pushAgain(true) sets it, so a second failure with
    // the same result is reported.
    if (result == rc::V3UnknownEngine && !round().bTimeoutRetried) { // the device has been replaced
        device().enContact = StDeviceReqHolder::Unknown;             // its engine is discovered first
        return pushAgain(true);
    }
    const u32 code = CPMSCommonFunctions::getSNMPErrorCode(result);
    // If the translation gives just the general failure code, the original result is reported
    // because it says more.
    m_handler.reportFailure(round(), code == rc::SnmpFailed ? result : code);
}

u32 CDataCollectionHandler::handleDataCollectionReq(StReqToSend request, CPPSnmp& session) {
    StCollectRes& resource = *request.pRound->pCollectRes;
    const DevicePtr device = resource.pDeviceInfo->get();
    // Read and cleared in one step, and before the check for an offline device, so that the mark
    // applies to this round alone and isn't carried into the next.
    const bool leftOut = resource.bSkipCollect.exchange(false);
    // Created before the checks, so that an early exit also ends through the trip. `request` is
    // empty afterwards, but `resource` stays valid because the trip holds the round.
    const auto trip = RoundTrip::make<StSnmpCallbackData>(*this, *m_pMsgSchedule, session, std::move(request), device);
    if (!device->ucDevStatus) {
        trip->fail(rc::DeviceOffline);
        return rc::DeviceOffline;
    }
    if (leftOut) { // this has already been reported
        // A period is missing now, so the next increase would cover more than one period.
        resource.bFirstCollection = true;
        trip->leaveOut();
        return rc::PreviousUnfinished;
    }
    // The later steps use the plan and the object list without checking them, for example
    // addReportToDB and updateReceivedVb.
    if (!resource.pPlan || !resource.pMibObjList) {
        trip->fail(rc::MissingRecord);
        return rc::MissingRecord;
    }
    return trip->start();
}
