// What becomes of the packets of a round, and of the round when the last one is back.
#include "loggers/pms_logger.h"
#include "pm_common/snmp_requests.h"
#include "snmp_collector/clock.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_collector/polling/CDataCollectionHandler.h"

using namespace std::chrono;

constexpr u32 kNoMatch = 0x39000458;

namespace {

std::string oidsOf(const Pdu& pdu) {
    std::string text;
    for (const Vb& vb : pdu) text += ' ' + vb.get_printable_oid();
    return text;
}

// Rates are per second between two complete rounds.
void noteResponse(StCollectTask& task) {
    const auto now = CollectClock::instance().steady();
    const auto interval = round<seconds>(now - task.lastResponse).count();
    task.uRespInterval = interval > 0 ? static_cast<u32>(interval) : task.uCollectPeriod * 60;
    task.lastResponse = now;
}

} // namespace

StSnmpCallbackData::StSnmpCallbackData(CDataCollectionHandler& handler, CSnmpMsgSchedule& schedule, StReqToSend request)
    : m_handler(handler),
      m_schedule(schedule),
      m_settings(schedule.settings()),
      m_request(std::move(request)) {}

StSnmpCallbackData::~StSnmpCallbackData() {
    try {
        if (!m_schedule.isStopped()) end();
    } catch (const std::exception& e) {
        LogProcess::Error(rc::Failed, std::string("exception at the end of a collection: ") + e.what());
    }
}

void StSnmpCallbackData::fail(u32 result) {
    u32 known = round().uiResult;
    while (known != u32(snmp::Timeout) && !round().uiResult.compare_exchange_weak(known, result)) {
    }
}

void StSnmpCallbackData::snmpCallback(int reason, const Pdu& pdu, std::span<const std::uint16_t> objects) {
    device().bSilent = reason == snmp::Timeout;
    if (reason != snmp::Timeout) device().lastHeard = steady_clock::now();

    const int status = reason == snmp::Answered ? pdu.get_error_status() : reason;
    if (status == 0) return storeValues(pdu, objects);
    if (LogProcess::isDebugEnabled())
        LogProcess::Debug("Receiving synchronous message has errors. ResID:" +
                          round().pCollectTask->pStPMCollection->get()->oPMRes.strResID + ", ErrorCode is " +
                          std::to_string(status) + ", Error Description is " + Snmp::error_msg(status) +
                          ". The oids are as given below:" + oidsOf(pdu));
    fail(status);
}

void StSnmpCallbackData::storeValues(const Pdu& pdu, std::span<const std::uint16_t> objects) {
    using namespace CDataCollectionCommonFunctions;
    StCollectRes& resource = *round().pCollectRes;
    const std::lock_guard lock(resource.pMibObjList->m_lock);
    std::size_t matched = 0;
    if (m_bitsType != 0) {
        std::vector<StOidValue> values(pdu.get_vb_count());
        for (const Vb& binding : pdu) {
            StOidValue& value = values[matched++];
            GetValueFromVbForBITS(m_bitsType, binding, value.stValue);
            value.strOid = binding.get_printable_oid();
        }
        round().lstBitsValues.push_back(std::move(values));
    } else {
        std::size_t asked = 0;
        for (const Vb& binding : pdu) {
            StSnmpValue value;
            if (asked < objects.size())
                vbValueToString(binding, value, resource.pPlan->hexType);
            else if (OctetStr octets; binding.get_value(octets) == 0) // the time of the record, whose bytes may be 0
                value = std::move(octets);
            const std::size_t object = asked < objects.size() ? objects[asked] : resource.pMibObjList->objects.size();
            matched += m_handler.updateReceivedVb(round(), binding.get_oid(), std::move(value), object);
            ++asked;
        }
        resource.pMibObjList->resetUsedFlags();
        m_answered.insert(m_answered.end(), objects.begin(), objects.end());
    }
    if (matched > 0) {
        ++round().uiMatchedPdu;
    } else {
        LogProcess::Debug("There is no matches in the sent pdu and received pdu list");
        fail(kNoMatch);
    }
}

// ---- the round's end

void StSnmpCallbackData::end() {
    StCollectRound& round = this->round();
    const u32 result = round.uiResult, devId = device().uiDevId;
    if (result == rc::PreviousUnfinished) { // dropped, which has been reported
        round.pCollectRes->bFirstCollection = true;
        return;
    }
    if (result == u32(snmp::Timeout)) {
        if (m_settings.repeatAfterTimeout && !round.bTimeoutRetried) return repeat();
        CPMSLogger::writeLog({EnLogLevel::Warn}, "DEVICE TIME OUT in SNMP CALL BACK  Device Id = %u ", devId);
        CSnmpDeviceInfo::getInstance().setDevStatus(devId, false);
        device().bSilent = false; // its other requests end at once, without a packet
        if (round.uiReqType != EnReqType::Test) ++device().uiTimeouts;
    }
    if (result == rc::Ok && round.uiMatchedPdu == round.uiPacketsCount) {
        noteResponse(*round.pCollectTask);
        if (m_bitsType != 0)
            m_handler.handleBITSDataReport(round, m_bitsType);
        else
            m_handler.handleDataReport(round);
        return;
    }

    if (round.uiPacketsCount > 0)
        CPMSLogger::writeLog(
            {EnLogLevel::Warn},
            "The received PDU number is not the same with expected. ResID:%s, ReceivePdu size:%u, PacketsCount:%u, %s ",
            round.pCollectTask->pStPMCollection->get()->oPMRes.strResID.c_str(), round.uiMatchedPdu.load(),
            round.uiPacketsCount, Snmp::error_msg(static_cast<int>(result)).c_str());
    const u32 code = CPMSCommonFunctions::getSNMPErrorCode(result);
    round.pCollectRes->bFirstCollection = true;
    m_handler.reportFailure(round, code == rc::SnmpFailed ? result : code);
}

void StSnmpCallbackData::repeat() {
    CPMSLogger::writeLog({EnLogLevel::Info},
                         "DEVICE TIME OUT in SNMP CALL BACK  first time Device Id = %u Again Retry for same interval ",
                         device().uiDevId);
    { // The samples of this period come once more: without those of now, they follow on the last period's.
        CSnmpMibObjList& list = *round().pCollectRes->pMibObjList;
        const std::lock_guard lock(list.m_lock);
        for (const std::uint16_t object : m_answered)
            list.objects[object].stCurValue = list.objects[object].stPrevValue;
    }
    auto again = std::make_shared<StCollectRound>(round(), round().uiReqType);
    again->bTimeoutRetried = true;
    m_schedule.pushSnmpReq(std::move(again));
}
