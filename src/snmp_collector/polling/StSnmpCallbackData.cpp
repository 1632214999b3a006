#include "snmp_collector/polling/StSnmpCallbackData.h"

#include "common/result_codes.h"
#include "loggers/pms_logger.h"
#include "pm_common/clock.h"
#include "pm_common/snmp_requests.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_collector/polling/CDataCollectionHandler.h"
#include "snmp_collector/polling/device_road.h"
#include "snmp_collector/reports/CSnmpDataReportHandler.h"

using namespace CDataCollectionCommonFunctions;
using namespace std::chrono;

namespace {

std::string oidsOf(const Pdu& pdu) {
    std::string text;
    for (const Vb& vb : pdu) text += ' ' + vb.get_printable_oid();
    return text;
}

std::vector<StOidValue> clockSeries(const Pdu& pdu, int bitsType) {
    std::vector<StOidValue> series;
    for (const Vb& binding : pdu) {
        series.push_back({.strOid = binding.get_printable_oid()});
        GetValueFromVbForBITS(bitsType, binding, series.back().stValue);
    }
    return series;
}

void logDetails(const StCollectRound& round, const Pdu& pdu) {
    std::string text = "IP:" + round.pCollectRes->pDeviceInfo->get()->strDeviceIpAddress +
                       ",   ResID:" + round.pCollectTask->pStPMCollection->get()->oPMRes.strResID + ',';
    for (const Vb& binding : pdu) text += '\n' + printObjValue(binding, binding.get_printable_oid());
    LogProcess::ForceLog(3, "SNMP_Device", text);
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
        if (!m_bReported && !m_schedule.isStopped()) end();
    } catch (const std::exception& e) {
        LogProcess::Error(rc::Failed, std::string("exception at the end of a collection: ") + e.what());
    }
}

void StSnmpCallbackData::fail(u32 result) {
    u32 known = round().uiResult;
    while (known != u32(snmp::Timeout) && !round().uiResult.compare_exchange_weak(known, result)) {
    }
}

void StSnmpCallbackData::leaveOut() { m_bReported = true; }

void StSnmpCallbackData::pushAgain(bool afterTimeout) {
    m_bReported = true;
    auto again = std::make_shared<StCollectRound>(round(), round().uiReqType);
    again->bTimeoutRetried = afterTimeout || round().bTimeoutRetried;
    m_schedule.pushSnmpReq(std::move(again));
}

void StSnmpCallbackData::snmpCallback(int reason, const Pdu& pdu, std::span<const std::uint16_t> objects) {
    if (isAnswer(reason, pdu)) storeValues(pdu, objects);
}

bool StSnmpCallbackData::isAnswer(int reason, const Pdu& pdu) {
    device().enContact = reason == snmp::Timeout ? StDeviceReqHolder::Silent : StDeviceReqHolder::Answers;
    if (reason != snmp::Timeout) device().lastHeard = steady_clock::now();

    const int status = resultOf(reason, pdu);
    if (status == 0) return true;
    if (LogProcess::isDebugEnabled()) { // a silent device would fill the log
        const bool isRefused = reason == snmp::Answered;
        LogProcess::Debug((isRefused ? "Receiving synchronous message has pdu errors. ResID:"
                                     : "Receiving synchronous message has errors. ResID:") +
                          round().pCollectTask->pStPMCollection->get()->oPMRes.strResID +
                          (isRefused ? ",nPduError ErrorCode is " : ",nReason ErrorCode is ") + std::to_string(status) +
                          ", Error Description is  " + Snmp::error_msg(status) + ". The oids are as given below" +
                          oidsOf(pdu));
    }
    fail(status);
    return false;
}

void StSnmpCallbackData::storeValues(const Pdu& pdu, std::span<const std::uint16_t> objects) {
    StCollectRes& resource = *round().pCollectRes;
    bool hasMatch = false;
    std::string withoutValue; // for the log
    {
        const std::lock_guard lock(resource.pMibObjList->m_lock);
        if (m_bitsType != 0) {
            round().lstBitsValues.push_back(clockSeries(pdu, m_bitsType));
            hasMatch = !round().lstBitsValues.back().empty();
        } else {
            std::size_t place = 0;
            for (const Vb& binding : pdu) {
                const bool isObject = place < objects.size();
                StSnmpValue value;
                if (isObject) {
                    if (!vbValueToString(binding, value, resource.pPlan->hexType) && LogProcess::isDebugEnabled())
                        withoutValue += ' ' + binding.get_printable_oid();
                } else if (OctetStr octets; binding.get_value(octets) == 0) { // a record's time: bytes may be 0
                    value = std::move(octets);
                }
                const std::size_t asked = isObject ? objects[place++] : resource.pMibObjList->objects.size();
                hasMatch |= m_handler.updateReceivedVb(round(), binding.get_oid(), std::move(value), asked);
            }
            resource.pMibObjList->endOfAnswer(objects);
            m_answered.insert(m_answered.end(), objects.begin(), objects.end());
        }
    }
    if (!withoutValue.empty()) LogProcess::Debug("GetValueFromVb from Vb has returned -1,OIDs are :" + withoutValue);
    if (CSnmpDataReportHandler::getInstance().isDetailLogEnabled()) logDetails(round(), pdu);
    if (hasMatch) {
        ++round().uiMatchedPdu;
    } else {
        LogProcess::Debug("There is no matches in the sent pdu and received pdu list");
        fail(rc::NoMatch);
    }
}

// ---- the round's end

void StSnmpCallbackData::end() {
    StCollectRound& round = this->round();
    const u32 result = round.uiResult, devId = device().uiDevId;
    if (result == u32(snmp::Timeout)) {
        if (m_settings.repeatAfterTimeout && !round.bTimeoutRetried) {
            CPMSLogger::writeLog(
                {EnLogLevel::Info},
                "DEVICE TIME OUT in SNMP CALL BACK  first time Device Id = %u Again Retry for same interval", devId);
            forgetSamples();
            return pushAgain(true);
        }
        CPMSLogger::writeLog({EnLogLevel::Warn}, "DEVICE TIME OUT in SNMP CALL BACK  Device Id = %u", devId);
        CSnmpDeviceInfo::getInstance().setDevStatus(devId, false);
        device().enContact = StDeviceReqHolder::Unknown; // its other requests end at once, without a packet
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
            "The received PDU number is not the same with expected. ResID:%s, ReceivePdu size:%u, PacketsCount:%u, %s",
            round.pCollectTask->pStPMCollection->get()->oPMRes.strResID.c_str(), round.uiMatchedPdu.load(),
            round.uiPacketsCount, Snmp::error_msg(static_cast<int>(result)).c_str());
    const u32 code = CPMSCommonFunctions::getSNMPErrorCode(result);
    round.pCollectRes->bFirstCollection = true;
    m_handler.reportFailure(round, code == rc::SnmpFailed ? result : code);
}

// The samples of this period will come once more. They are to follow on those of the last period.
void StSnmpCallbackData::forgetSamples() {
    CSnmpMibObjList& list = *round().pCollectRes->pMibObjList;
    const std::lock_guard lock(list.m_lock);
    for (const std::uint16_t object : m_answered) list.objects[object].stCurValue = list.objects[object].stPrevValue;
}
