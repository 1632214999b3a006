// A round's way to its device and back.
#include "common/result_codes.h"
#include "loggers/pms_logger.h"
#include "pm_common/clock.h"
#include "pm_common/snmp_requests.h"
#include "pm_common/texts.h"
#include "snmp_collector/devices/CDevOperation.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_collector/polling/device_road.h"
#include "snmp_collector/realtime/CRTPDataCollectionHandler.h"
#include "snmp_collector/settings.h"

#include <charconv>

using namespace CDataCollectionCommonFunctions;

void StRTPSession::waitForPlace(u32 packets) {
    std::unique_lock lock(m_lock);
    m_returned.wait(lock, ZarvoExitToken(),
                    [&] { return m_msgCounter == 0 || m_msgCounter + packets <= m_snmpMaxProcessNum; });
}

void StRTPSession::packetSent() {
    const std::lock_guard lock(m_lock);
    ++m_msgCounter;
}

void StRTPSession::packetIsBack() {
    const std::lock_guard lock(m_lock);
    --m_msgCounter;
    m_returned.notify_all();
}

namespace {

// A round on its way, shared by its packets. Whoever lets go last ends it, whatever became of them.
class StRTPCallbackCtx {
public:
    StRTPCallbackCtx(CSnmpRTPMsgSchedule::Request request, DeviceRoad road)
        : m_request(std::move(request)),
          m_road(std::move(road)) {
        fail(rc::Failed); // until its packets are made
    }
    ~StRTPCallbackCtx() {
        if (ZarvoIsExit()) return;
        try {
            end();
        } catch (const std::exception& e) {
            CPMSLogger::writeLog({EnLogLevel::Error}, "exception at the end of a real-time round: %s", e.what());
        }
    }
    StRTPCallbackCtx(const StRTPCallbackCtx&) = delete;
    StRTPCallbackCtx& operator=(const StRTPCallbackCtx&) = delete;

    static void start(const std::shared_ptr<StRTPCallbackCtx>&, StRTPSession&);

private:
    using Self = std::shared_ptr<StRTPCallbackCtx>;

    StRTPCollectRound& round() const { return *m_request.pRound; }
    void fail(u32 result) { round().uiResult = result; }
    bool isAnswer(int reason, const Pdu&);
    void snmpCallback(int reason, const Pdu&, std::span<const std::uint16_t> objects);
    void end();

    u32 createPdus(const StPduRequest&, PacketList&);
    u32 createPduToSendfor1Sec(const StPduRequest&, PacketList&);
    static void findDevice(const Self&, StRTPSession&);
    static void ask(const Self&, StRTPSession&);
    static void sendPackets(const Self&, StRTPSession&, const StPduRequest&);
    static bool get(const Self&, StRTPSession&, const Pdu&, const SnmpTarget&, DeviceRoad::Answered);

    CSnmpRTPMsgSchedule::Request m_request;
    const DeviceRoad m_road;
    struct Asked {
        refl::CDateTime time;
        std::uint16_t object;
    };
    std::map<std::string, Asked> mapSentOid; // one-second rounds: which sample an OID is
};

// Requests over the NE channel take no place in the session, which is gone before the last of them is back.
bool StRTPCallbackCtx::get(const Self& self, StRTPSession& session, const Pdu& pdu, const SnmpTarget& target,
                           DeviceRoad::Answered answered) {
    const bool fromSession = !self->m_road.overNeChannel;
    if (fromSession) session.packetSent();
    const int result =
        self->m_road.get(session.snmp, pdu, target,
                         [&session, fromSession, answered = std::move(answered)](int reason, const Pdu& answer) {
                             if (fromSession) session.packetIsBack();
                             answered(reason, answer);
                         });
    if (result == snmp::Ok) return true;
    if (fromSession) session.packetIsBack();
    CPMSLogger::writeLog({EnLogLevel::Error, static_cast<u32>(result)},
                         "DEV_COMMUN_ERROR:get operation failed in CRTPDataCollectionHandler::handleRTPReq, the reason "
                         "is %s",
                         getErrorMsg(result).c_str());
    self->fail(result);
    return false;
}

void StRTPCallbackCtx::start(const Self& self, StRTPSession& session) {
    const DeviceRoad& road = self->m_road;
    if (!CRTPCommonFunctions::isReachable(*road.device)) {
        CPMSLogger::writeLog({EnLogLevel::Info},
                             "CRTPDataCollectionHandler::msgProcess, The Device with ID %u is offline, collection "
                             "request not sent",
                             road.device->ulDevId);
        return self->fail(rc::DeviceOffline);
    }
    if (!road.target) return self->fail(rc::NoSnmpTarget);
    if (!road.overNeChannel) session.waitForPlace(packetsOf(self->round()));
    const bool isKnown =
        road.overNeChannel || road.target->get_version() != version3 || self->round().pCollectTask->bAnswered;
    isKnown ? ask(self, session) : findDevice(self, session);
}

// Registration waits for the device, so only one that is there is registered: it tells its SNMPv3 engine first.
void StRTPCallbackCtx::findDevice(const Self& self, StRTPSession& session) {
    get(self, session, {}, self->m_road.withoutUser(), [self, &session](int reason, const Pdu& answer) {
        if (reason == snmp::Answered)
            ask(self, session);
        else
            self->isAnswer(reason, answer);
    });
}

void StRTPCallbackCtx::ask(const Self& self, StRTPSession& session) {
    const DeviceRoad& road = self->m_road;
    if (!road.overNeChannel && road.target->get_version() == version3)
        CSnmpDeviceInfo::getInstance().handleV3Registration(*road.device);
    StRTPCollectRes& resource = *self->round().pCollectRes;
    const StPduRequest request{.resource = resource,
                               .device = *road.device,
                               .mibIndex = *resource.pMibIndex,
                               .granularity = 15,
                               .context = road.context};
    const auto indexObjects = latestIndexObjects(request);
    if (indexObjects.empty()) return sendPackets(self, session, request);
    get(self, session, road.asking(indexObjects), *road.target,
        [self, &session, request = StPduRequest(request), indexObjects](int reason, const Pdu& answer) mutable {
            if (!self->isAnswer(reason, answer)) return;
            if (const u32 code = takeLatestIndexes(answer, indexObjects, request.latestIndexes))
                return self->fail(code);
            sendPackets(self, session, request);
        });
}

u32 StRTPCallbackCtx::createPdus(const StPduRequest& request, PacketList& packets) {
    const u32 group = round().pCollectTask->pReqInfo->ulIndiGroupID;
    if (round().pCollectTask->bOneSecond) return createPduToSendfor1Sec(request, packets);
    return request.resource.pPlan->bCollecting || CCommonFunction::IsSLA(group)
               ? createSLAPduToSend(request, group, packets)
               : createPduToSend(request, packets);
}

// The device keeps a record for each second: as many of the latest as the period has seconds.
u32 StRTPCallbackCtx::createPduToSendfor1Sec(const StPduRequest& request, PacketList& packets) {
    const auto& templates = request.resource.pPlan->templates;
    for (std::size_t object = 0; object < templates.size(); ++object) {
        std::string indexOid;
        const u32 code = getSLALastestDataIndexOID(templates[object], request.mibIndex, indexOid);
        if (code == rc::PlainTemplate) continue; // has no history
        if (code != rc::Ok) return code;
        const std::string latest = request.latestIndexes.at(indexOid);
        const std::size_t last = latest.rfind('.') + 1;
        std::int64_t index = 0;
        std::from_chars(latest.data() + last, latest.data() + latest.size(), index);
        refl::CDateTime time = round().varCollectTime;
        for (u32 i = 0; i < round().pCollectTask->pReqInfo->ulPeriod && index >= 0; ++i, --index) {
            std::string oid;
            getSLADataOID(templates[object], request.mibIndex, latest.substr(0, last) + std::to_string(index), oid);
            mapSentOid[Oid(oid).get_printable()] = {time, static_cast<std::uint16_t>(object)};
            time -= std::chrono::seconds(1);
        }
    }
    const std::size_t perPacket = setting("SNMP_MIBOBJ_NUM_PER_PKT");
    for (const auto& [oid, asked] : mapSentOid) {
        if (packets.empty() || packets.back().objects.size() == perPacket) packets.emplace_back();
        packets.back().pdu += Vb(Oid(oid));
        packets.back().objects.push_back(asked.object);
    }
    for (StPacket& packet : packets) CPMSCommonFunctions::SetSecParamToPdu(&request.device, packet.pdu, nullptr);
    return packets.empty() ? rc::NoPdu : rc::Ok;
}

void StRTPCallbackCtx::sendPackets(const Self& self, StRTPSession& session, const StPduRequest& request) {
    PacketList packets;
    if (const u32 code = self->createPdus(request, packets)) return self->fail(code);
    self->round().uiPacketsCount = static_cast<u32>(packets.size());
    self->round().uiResult = rc::Ok;
    for (StPacket& packet : packets)
        if (!get(self, session, packet.pdu, *self->m_road.target,
                 [self, objects = std::move(packet.objects)](int reason, const Pdu& answer) {
                     self->m_request.places.packetIsBack();
                     self->snmpCallback(reason, answer, objects);
                 }))
            return;
}

bool StRTPCallbackCtx::isAnswer(int reason, const Pdu& answer) {
    const int status = resultOf(reason, answer);
    if (status == 0) return true;
    CPMSLogger::writeLog({EnLogLevel::Warn, static_cast<unsigned long>(status)},
                         "RTP :::Receiving synchronous message has errors. ResID:%s, ErrorCode is %d, Error "
                         "Description is  %s",
                         round().pCollectTask->pReqInfo->strResID.c_str(), status, Snmp::error_msg(status).c_str());
    fail(status);
    return false;
}

void StRTPCallbackCtx::snmpCallback(int reason, const Pdu& answer, std::span<const std::uint16_t> objects) {
    if (!isAnswer(reason, answer)) return;
    StRTPCollectRes& resource = *round().pCollectRes;
    const std::lock_guard lock(resource.pMibObjList->m_lock);
    bool hasMatch = false;
    std::size_t place = 0;
    for (const Vb& binding : answer) {
        if (place == objects.size()) break;
        StSnmpValue value;
        vbValueToString(binding, value, resource.pPlan->hexType);
        const std::uint16_t asked = objects[place++];
        if (round().pCollectTask->bOneSecond) {
            const auto sample = mapSentOid.find(binding.get_printable_oid());
            if (sample == mapSentOid.end()) continue;
            round().mapOneSecValues[sample->second.time].push_back({sample->second.object, std::move(value)});
        } else if (CSnmpMibObj* object = resource.pMibObjList->takeUnusedMibObj(binding.get_oid(), asked))
            object->pushValue(std::move(value));
        else
            continue;
        hasMatch = true;
    }
    if (!round().pCollectTask->bOneSecond) resource.pMibObjList->endOfAnswer(objects);
    if (hasMatch)
        ++round().uiMatchedPdu;
    else
        fail(rc::NoMatchInRTP);
}

void StRTPCallbackCtx::end() {
    StRTPCollectTask& task = *round().pCollectTask;
    task.bAnswered = round().uiResult == rc::Ok && round().uiMatchedPdu == round().uiPacketsCount;
    if (task.bAnswered) {
        const auto now = CollectClock::instance().steady();
        task.ulRespInterval = std::chrono::duration_cast<std::chrono::milliseconds>(now - task.lastResponse);
        if (task.ulRespInterval.count() == 0) task.ulRespInterval = std::chrono::seconds(task.pReqInfo->ulPeriod);
        task.lastResponse = now;
        return task.bOneSecond ? CRTPDataCollectionHandler::handle1SecRTPReport(round())
                               : CRTPDataCollectionHandler::handleRTPReport(round());
    }
    if (round().uiPacketsCount > 0)
        CPMSLogger::writeLog(
            {EnLogLevel::Warn},
            "The received PDU number is not the same with expected. ResID:%s, ReceivePdu size:%u, PacketsCount:%u",
            task.pReqInfo->strResID.c_str(), round().uiMatchedPdu.load(), round().uiPacketsCount);
    round().pCollectRes->bFirstCollection = true;
    u32 code = CPMSCommonFunctions::getSNMPErrorCode(round().uiResult);
    std::string text;
    if (code == rc::SnmpFailed)
        code = CPMSCommonFunctions::getNmsErrorMsgForSnmpResult(static_cast<int>(round().uiResult),
                                                                m_road.device->usDevTypeID, text);
    CRTPCommonFunctions::processErrorRTPData(*task.pReqInfo, round().varCollectTime, code);
}

} // namespace

void CRTPDataCollectionHandler::handleRTPReq(CSnmpRTPMsgSchedule::Request request, StRTPSession& session) {
    const StRTPReqInfo& record = *request.pRound->pCollectTask->pReqInfo;
    DeviceRoad road(request.pRound->pCollectRes->pDeviceInfo->get(), record.ulIndiGroupID,
                    virtualSystemOf(record.ulIndiGroupID, record.uNeID, record.strResID));
    StRTPCallbackCtx::start(std::make_shared<StRTPCallbackCtx>(std::move(request), std::move(road)), session);
}
