#include "snmp_collector/polling/round_trip.h"

#include "common/result_codes.h"
#include "loggers/pms_logger.h"
#include "pm_common/texts.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"

using namespace CDataCollectionCommonFunctions;

RoundTrip::RoundTrip(StBaseRound& round, StBaseRes& resource, DeviceRoad road, const char* sender)
    : m_round(round),
      m_resource(resource),
      m_road(std::move(road)),
      m_sender(sender) {
    m_round.uiResult = rc::Failed; // until its packets have been created
}

void RoundTrip::fail(u32 result) {
    u32 known = m_round.uiResult;
    while (known != u32(snmp::Timeout) && !m_round.uiResult.compare_exchange_weak(known, result)) {
    }
}

// ---- sending

u32 RoundTrip::start() {
    if (!m_road.target) {
        fail(rc::NoSnmpTarget);
        return rc::RequestNotSent;
    }
    if (!m_road.overNeChannel && m_road.target->get_version() == version3) {
        if (!isThere()) return findDevice();
        CSnmpDeviceInfo::getInstance().handleV3Registration(*m_road.device);
    }
    const StPduRequest asked = request();
    const auto indexObjects = m_resource.pPlan->bCollecting ? latestIndexObjects(asked) : std::vector<std::string>();
    if (indexObjects.empty()) return sendPackets(asked);
    return get(
        m_road.asking(indexObjects), *m_road.target,
        [self = shared_from_this(), asked = StPduRequest(asked), indexObjects](int reason, const Pdu& answer) mutable {
            if (!self->isAnswer(reason, answer)) return;
            if (const u32 code = takeLatestIndexes(answer, indexObjects, asked.latestIndexes))
                self->fail(code);
            else
                self->sendPackets(asked);
        });
}

// Discovers the device's SNMPv3 engine, which needs no user.
u32 RoundTrip::findDevice() {
    return get({}, m_road.withoutUser(), [self = shared_from_this()](int reason, const Pdu& answer) {
        if (reason == snmp::Answered) {
            self->leaveOut();
            self->startAgain();
        } else
            self->isAnswer(reason, answer);
    });
}

u32 RoundTrip::sendPackets(const StPduRequest& asked) {
    PacketList packets;
    if (const u32 code = createPackets(asked, packets)) {
        fail(code);
        return rc::RequestNotSent;
    }
    m_round.uiPacketsCount = static_cast<u32>(packets.size());
    m_round.uiResult = rc::Ok;
    for (StPacket& packet : packets) {
        const u32 code = get(packet.pdu, *m_road.target,
                             [self = shared_from_this(), objects = std::move(packet.objects)](
                                 int reason, const Pdu& answer) { self->snmpCallback(reason, answer, objects); });
        if (code != rc::Ok) return code;
    }
    return rc::Ok;
}

u32 RoundTrip::get(const Pdu& pdu, const SnmpTarget& target, DeviceRoad::Answered answered) {
    const int result = send(pdu, target, std::move(answered));
    if (result == snmp::Ok) return rc::Ok;
    CPMSLogger::writeLog({EnLogLevel::Error, static_cast<u32>(result)},
                         "DEV_COMMUN_ERROR:get operation failed in %s, the reason is %s", m_sender,
                         getErrorMsg(result).c_str());
    fail(result);
    return rc::RequestNotSent;
}

// ---- receiving

bool RoundTrip::isAnswer(int reason, const Pdu& answer) {
    const int status = resultOf(reason, answer);
    packetIsBack(reason, status, answer);
    if (status != 0) fail(status);
    return status == 0;
}

void RoundTrip::snmpCallback(int reason, const Pdu& answer, std::span<const std::uint16_t> objects) {
    if (!isAnswer(reason, answer)) return;
    bool hasMatch = false;
    {
        const std::lock_guard lock(m_resource.pMibObjList->m_lock);
        hasMatch = takeValues(answer, objects);
    }
    if (hasMatch) {
        ++m_round.uiMatchedPdu;
    } else {
        LogProcess::Debug("There is no matches in the sent pdu and received pdu list");
        fail(noMatch());
    }
}

bool RoundTrip::takeValues(const Pdu& answer, std::span<const std::uint16_t> objects) {
    CSnmpMibObjList& list = *m_resource.pMibObjList;
    bool hasMatch = false;
    std::size_t place = 0;
    std::string withoutValue; // for the log
    for (const Vb& binding : answer) {
        StSnmpValue value;
        if (place < objects.size()) {
            if (!vbValueToString(binding, value, m_resource.pPlan->hexType) && LogProcess::isDebugEnabled())
                withoutValue += ' ' + binding.get_printable_oid();
        } else if (OctetStr octets; binding.get_value(octets) == 0) { // may be a record's time, whose bytes can be 0
            value = std::move(octets);
        }
        const std::size_t object = place < objects.size() ? objects[place++] : list.objects.size();
        hasMatch |= takeValue(binding, std::move(value), object);
    }
    if (!withoutValue.empty()) LogProcess::Debug("GetValueFromVb from Vb has returned -1,OIDs are :" + withoutValue);
    list.endOfAnswer(objects);
    m_answered.insert(m_answered.end(), objects.begin(), objects.end());
    return hasMatch;
}

bool RoundTrip::takeValue(const Vb& binding, StSnmpValue value, std::size_t object) {
    CSnmpMibObj* const fitting = m_resource.pMibObjList->takeUnusedMibObj(binding.get_oid(), object);
    if (fitting) fitting->pushValue(std::move(value));
    return fitting != nullptr;
}

// ---- the end

void RoundTrip::finish() {
    if (m_isLeftOut || isStopping()) return;
    try {
        end();
    } catch (const std::exception& e) {
        LogProcess::Error(rc::Failed, std::string("exception at the end of a collection: ") + e.what());
    }
}

void RoundTrip::end() {
    const u32 result = m_round.uiResult;
    if (result == u32(snmp::Timeout) && isRepeated()) return;
    if (result == rc::Ok && m_round.uiMatchedPdu == m_round.uiPacketsCount) return handleReport();
    if (m_round.uiPacketsCount > 0)
        CPMSLogger::writeLog(
            {EnLogLevel::Warn},
            "The received PDU number is not the same with expected. ResID:%s, ReceivePdu size:%u, PacketsCount:%u, %s",
            resId().c_str(), m_round.uiMatchedPdu.load(), m_round.uiPacketsCount,
            getErrorMsg(static_cast<int>(result)).c_str());
    m_resource.bFirstCollection = true;
    reportFailure(result);
}
