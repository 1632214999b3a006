// Sends real-time rounds to devices, and receives the answers.
#include "common/result_codes.h"
#include "loggers/pms_logger.h"
#include "pm_common/clock.h"
#include "pm_common/snmp_requests.h"
#include "pm_common/texts.h"
#include "snmp_collector/devices/CDevOperation.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_collector/polling/round_trip.h"
#include "snmp_collector/realtime/CRTPDataCollectionHandler.h"
#include "snmp_collector/settings.h"

#include <charconv>

using namespace CDataCollectionCommonFunctions;

// Waits up to a second until the packets fit into the session's limit. If nothing is in flight, a
// round of any size may go, since one above the limit would otherwise wait in vain. Nothing is
// reserved here; packetSent() counts each packet later.
void StRTPSession::waitForPlace(u32 packets) {
    constexpr std::chrono::seconds patience{1};
    std::unique_lock lock(m_lock);
    const auto fits = [&] { return m_msgCounter == 0 || m_msgCounter + packets <= m_snmpMaxProcessNum; };
    if (m_returned.wait_for(lock, ZarvoExitToken(), patience, fits)) return;
    // Packets that are still out are given up. With 8 in flight in window 3, the session continues
    // in window 4 with a count of 0, and late answers of window 3 no longer change the count.
    ++m_window;
    m_msgCounter = 0;
}

// The caller must keep the returned window and hand it to packetIsBack(), which recognizes by it
// whether the packet is still counted.
u32 StRTPSession::packetSent() {
    const std::lock_guard lock(m_lock);
    ++m_msgCounter;
    return m_window;
}

void StRTPSession::packetIsBack(u32 window) {
    const std::lock_guard lock(m_lock);
    if (window != m_window) return;
    --m_msgCounter;
    m_returned.notify_all();
}

namespace {

// The journey of one round to its device and back. It owns the request, and with it the device's
// places, until the object is destroyed; places whose packets weren't answered are given back
// then.
class StRTPCallbackCtx : public RoundTrip {
public:
    // The base class is initialized first, so it reads request.pRound before m_request takes the
    // request over. Moving the pointer doesn't move the round, so the references in the base stay
    // valid.
    StRTPCallbackCtx(CSnmpRTPMsgSchedule::Request request, StRTPSession& session, DeviceRoad road)
        : RoundTrip(*request.pRound, *request.pRound->pCollectRes, std::move(road),
                    "CRTPDataCollectionHandler::handleRTPReq"),
          m_request(std::move(request)),
          m_session(session) {}

private:
    StRTPCollectRound& round() const { return *m_request.pRound; }
    StRTPCollectTask& task() const { return *round().pCollectTask; }

    // startAgain() and handleReport() set this flag, and reportFailure() clears it, so it tells
    // how the task's last attempt ended.
    bool isThere() const override { return task().bAnswered; }
    void startAgain() override;
    StPduRequest request() const override;
    u32 createPackets(const StPduRequest&, PacketList&) override;
    u32 createPduToSendfor1Sec(const StPduRequest&, PacketList&);
    int send(const Pdu&, const SnmpTarget&, DeviceRoad::Answered) override;

    void packetIsBack(int reason, int status, const Pdu&) override;
    void snmpCallback(int reason, const Pdu&, std::span<const std::uint16_t> objects) override;
    bool takeValues(const Pdu&, std::span<const std::uint16_t> objects) override;
    u32 noMatch() const override { return rc::NoMatchInRTP; }

    void handleReport() override;
    void reportFailure(u32 result) override;
    std::string resId() const override { return task().pReqInfo->strResID; }
    bool isStopping() const override { return ZarvoIsExit(); }

    CSnmpRTPMsgSchedule::Request m_request;
    StRTPSession& m_session;
    struct Asked {
        refl::CDateTime time;
        std::uint16_t object;
    };
    std::map<std::string, Asked> mapSentOid; // for one-second rounds: the sample that an OID refers to
};

// Queues the same round again.
void StRTPCallbackCtx::startAgain() {
    // Set before the round is queued, because another worker may take it at once. The queued round
    // gets places of its own; those of this request are given back separately.
    task().bAnswered = true;
    m_request.places.queue().pushSnmpReq(m_request.pRound);
}

CDataCollectionCommonFunctions::StPduRequest StRTPCallbackCtx::request() const {
    return {.resource = m_resource,
            .device = *m_road.device,
            .mibIndex = *round().pCollectRes->pMibIndex,
            .granularity = 15,
            .context = m_road.context};
}

u32 StRTPCallbackCtx::createPackets(const StPduRequest& request, PacketList& packets) {
    if (task().bOneSecond) return createPduToSendfor1Sec(request, packets);
    return isSla(m_resource) ? createSLAPduToSend(request, task().pReqInfo->ulIndiGroupID, packets)
                             : createPduToSend(request, packets);
}

// The device stores a record for each second. This requests the latest ones, one for each second of the period.
u32 StRTPCallbackCtx::createPduToSendfor1Sec(const StPduRequest& request, PacketList& packets) {
    // If the latest index ends in .120 and the period is 3, the OIDs end in .120, .119 and .118
    // and belong to the collect time, one second before it and two seconds before it.
    const auto& templates = request.resource.pPlan->templates;
    for (std::size_t object = 0; object < templates.size(); ++object) {
        std::string indexOid;
        const u32 code = getSLALastestDataIndexOID(templates[object], request.mibIndex, indexOid);
        if (code == rc::PlainTemplate) continue; // it has no history
        if (code != rc::Ok) return code;
        const std::string latest = request.latestIndexes.at(indexOid);
        // Start of the last number. Without a dot, rfind() returns npos and the sum wraps to 0, so
        // the whole text is read as the number.
        const std::size_t last = latest.rfind('.') + 1;
        std::int64_t index = 0;
        std::from_chars(latest.data() + last, latest.data() + latest.size(), index);
        refl::CDateTime time = round().varCollectTime;
        // The check of index ends the loop early if the device has fewer records than the period:
        // from index 1, a period of 5 requests 1 and 0.
        for (u32 i = 0; i < round().pCollectTask->pReqInfo->ulPeriod && index >= 0; ++i, --index) {
            std::string oid;
            getSLADataOID(templates[object], request.mibIndex, latest.substr(0, last) + std::to_string(index), oid);
            // The key is the OID as the SNMP library prints it, because takeValues() looks up
            // answers by the same printed form.
            mapSentOid[Oid(oid).get_printable()] = {time, static_cast<std::uint16_t>(object)};
            time -= std::chrono::seconds(1);
        }
    }
    const std::size_t perPacket = setting("SNMP_MIBOBJ_NUM_PER_PKT");
    for (const auto& [oid, asked] : mapSentOid) {
        // With 25 OIDs and 10 per packet, the packets hold 10, 10 and 5. The objects of a packet
        // stay in the order of its bindings, so both must be appended together.
        if (packets.empty() || packets.back().objects.size() == perPacket) packets.emplace_back();
        packets.back().pdu += Vb(Oid(oid));
        packets.back().objects.push_back(asked.object);
    }
    for (StPacket& packet : packets) CPMSCommonFunctions::SetSecParamToPdu(&request.device, packet.pdu, nullptr);
    // No packet results if no template has a history or if the latest indexes are negative.
    return packets.empty() ? rc::NoPdu : rc::Ok;
}

// Requests over the NE channel don't occupy a place in the session, because they may outlive it.
int StRTPCallbackCtx::send(const Pdu& pdu, const SnmpTarget& target, DeviceRoad::Answered answered) {
    if (m_road.overNeChannel) return m_road.get(m_session.snmp, pdu, target, std::move(answered));
    // Counted before sending, so that an answer that arrives at once finds its place already
    // taken.
    const u32 window = m_session.packetSent();
    // The callback refers to the session, which must therefore outlive these answers. The window
    // goes along by value, as the session may have started a new one by then.
    const int result =
        m_road.get(m_session.snmp, pdu, target,
                   [&session = m_session, window, answered = std::move(answered)](int reason, const Pdu& answer) {
                       session.packetIsBack(window);
                       answered(reason, answer);
                   });
    // A packet that wasn't sent gets no answer to return its place, so it is returned here.
    if (result != snmp::Ok) m_session.packetIsBack(window);
    return result;
}

void StRTPCallbackCtx::packetIsBack(int, int status, const Pdu&) {
    if (status != 0)
        CPMSLogger::writeLog({EnLogLevel::Warn, static_cast<unsigned long>(status)},
                             "RTP :::Receiving synchronous message has errors. ResID:%s, ErrorCode is %d, Error "
                             "Description is  %s",
                             resId().c_str(), status, getErrorMsg(status).c_str());
}

void StRTPCallbackCtx::snmpCallback(int reason, const Pdu& answer, std::span<const std::uint16_t> objects) {
    // The device's place is freed before the values are processed, so its next round can already
    // be sent meanwhile.
    m_request.places.packetIsBack();
    RoundTrip::snmpCallback(reason, answer, objects);
}

bool StRTPCallbackCtx::takeValues(const Pdu& answer, std::span<const std::uint16_t> objects) {
    // One-second answers are matched by OID rather than by position, since the OID also decides
    // which second a value belongs to. Bindings that weren't asked for are skipped, and one match
    // is enough for success.
    if (!task().bOneSecond) return RoundTrip::takeValues(answer, objects);
    bool hasMatch = false;
    for (const Vb& binding : answer) {
        const auto sample = mapSentOid.find(binding.get_printable_oid());
        if (sample == mapSentOid.end()) continue;
        StSnmpValue value;
        vbValueToString(binding, value, m_resource.pPlan->hexType);
        // Values are gathered by second and not stored in the resource yet; handle1SecRTPReport()
        // does that once the round is complete.
        round().mapOneSecValues[sample->second.time].push_back({sample->second.object, std::move(value)});
        hasMatch = true;
    }
    return hasMatch;
}

void StRTPCallbackCtx::handleReport() {
    task().bAnswered = true;
    // The task learns of the answer before the report is built, because handleRTPReport() uses its
    // ulRespInterval as the time between two samples.
    task().answered<std::chrono::milliseconds>(std::chrono::seconds(task().pReqInfo->ulPeriod));
    task().bOneSecond ? CRTPDataCollectionHandler::handle1SecRTPReport(round())
                      : CRTPDataCollectionHandler::handleRTPReport(round());
}

void StRTPCallbackCtx::reportFailure(u32 result) {
    task().bAnswered = false;
    u32 code = CPMSCommonFunctions::getSNMPErrorCode(result);
    std::string text;
    // A general SNMP failure is narrowed down with the device type; more specific codes go to the
    // client as they are.
    if (code == rc::SnmpFailed)
        code = CPMSCommonFunctions::getNmsErrorMsgForSnmpResult(static_cast<int>(result), m_road.device->usDevTypeID,
                                                                text);
    CRTPCommonFunctions::processErrorRTPData(*task().pReqInfo, round().varCollectTime, code);
}

} // namespace

void CRTPDataCollectionHandler::handleRTPReq(CSnmpRTPMsgSchedule::Request request, StRTPSession& session) {
    const StRTPCollectRound& round = *request.pRound;
    const StRTPReqInfo& record = *round.pCollectTask->pReqInfo;
    DeviceRoad road(round.pCollectRes->pDeviceInfo->get(), record.ulIndiGroupID,
                    virtualSystemOf(record.ulIndiGroupID, record.uNeID, record.strResID));
    // Copied because road is moved into the trip below, while the device is still needed for the
    // check and the log.
    const DevicePtr device = road.device;
    // Must be calculated before the request is moved. Rounds over the NE channel don't count in
    // the session, and without a target there is no wait either.
    const u32 places = road.overNeChannel || !road.target ? 0 : packetsOf(round);
    // Created before the device is checked, because an offline device is also reported through the
    // trip.
    const auto trip = RoundTrip::make<StRTPCallbackCtx>(std::move(request), session, std::move(road));
    if (!CRTPCommonFunctions::isReachable(*device)) {
        CPMSLogger::writeLog({EnLogLevel::Info},
                             "CRTPDataCollectionHandler::msgProcess, The Device with ID %u is offline, collection "
                             "request not sent",
                             device->ulDevId);
        return trip->fail(rc::DeviceOffline);
    }
    // Waits for the estimated size of the whole round, so that its packets don't exceed the
    // session's limit one by one.
    if (places > 0) session.waitForPlace(places);
    trip->start();
}
