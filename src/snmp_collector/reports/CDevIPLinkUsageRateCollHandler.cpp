#include "snmp_collector/reports/CDevIPLinkUsageRateCollHandler.h"

#include "loggers/pms_logger.h"
#include "messages/qinvpmsreschange.h"
#include "ne_gateway/ne_gateway.h"
#include "snmp_collector/polling/CDataCollectionHandler.h"
#include "snmp_collector/polling/record_parts.h"
#include "snmp_collector/reports/CDevIPLinkUsageRateProcessor.h"
#include "snmp_collector/settings.h"

#include <cstdlib>
#include <unordered_map>

using namespace qinvPMSResChange;
using namespace std::chrono_literals;

namespace {

constexpr u32 kGetUsageRates = 0xB00588;
using Rates = std::unordered_map<std::string, std::string>; // by the resource, or by the NE for groups of whole NEs

ReportPtr reportOf(const StCollectRound& round, const Rates& rates) {
    const CollectionPtr collection = round.pCollectTask->pStPMCollection->get();
    const structCollectionIndex& index = collection->oCollectionIndex;
    const std::string key = CDevIPLinkUsageRateProcessor::isAnsweredByNEManager(index.ulIndiGroupID)
                                ? std::to_string(collection->oPMRes.uNeID)
                                : index.strResID;
    const auto rate = rates.find(key);
    ReportPtr record = newReport(round);
    record->varNEMonitorTime = round.varCollectTime;
    for (const CollectPlan::Indicator& indicator : round.pCollectRes->pPlan->lstSnmpIndiConf) {
        StIndicatorValue value = describe(*indicator.pInfo);
        value.strUnit = "number";
        value.strValue = rate != rates.end() ? rate->second : std::string(INVALID_VALUE_TEXT);
        long double number = std::strtold(value.strValue->c_str(), nullptr);
        checkMaxMinValue(*indicator.pInfo, number);
        if (isInvalidValue(number)) value.strValue = INVALID_VALUE_TEXT;
        record->lstIndiValue.push_back(std::move(value));
    }
    return record;
}

} // namespace

CDevIPLinkUsageRateCollHandler::CDevIPLinkUsageRateCollHandler(CDataCollectionHandler& reports)
    : m_reports(reports),
      m_uTimeout(setting("DEVIPLINK_TIMEOUT")) {}

void CDevIPLinkUsageRateCollHandler::handleDataCollectionReq(u32 answeringProcess, std::span<const RoundPtr> batch) {
    QAsnPMSGetResUsableRateReq request;
    for (const RoundPtr& round : batch) {
        const CollectionPtr collection = round->pCollectTask->pStPMCollection->get();
        request.iInteval = collection->oCollectionIndex.ulGranularity;
        auto& resource = request.lstStrResID.Append();
        resource.strFDN = AsnOcts(collection->oCollectionIndex.strResID);
        resource.neID = collection->oPMRes.uNeID;
    }
    const std::list<RoundPtr> rounds(batch.begin(), batch.end());
    if (answeringProcess == CDevIPLinkUsageRateProcessor::kFixedProcess) {
        CAsnPhyCmd command(kGetUsageRates, request, {static_cast<u16>(answeringProcess), 0}, m_uTimeout);
        return processCollectionRequest(command, rounds);
    }
    NEP::CAsnNECmd command;
    NEP::CNEPHelper::New_MultiNECmdImpl(command, kGetUsageRates, request, request.lstStrResID, 60s);
    processCollectionRequest(command, rounds);
}

void CDevIPLinkUsageRateCollHandler::processCollectionRequest(CAsnCmd& command, std::list<RoundPtr> open) {
    command.Send();
    unsigned long code = 0;
    QAsnPMSGetResUsableRateRsp response;
    // Each NE manager answers for its own resources: all answers together tell which resources have none.
    Rates rates;
    bool answered = false;
    while (command.Receive(code, response)) {
        if (code != 0 || response.iTotalErrCode != 0 || response.lstResUsableRateList.empty()) {
            CPMSLogger::writeLog({EnLogLevel::Error, code}, "FAILED to get Response for Device Usage rate");
            continue;
        }
        answered = true;
        for (const QAsnPMSResUsableRate& rate : response.lstResUsableRateList)
            rates.insert_or_assign(rate.strResID.text(), rate.strResUsableRate.text());
    }
    for (const RoundPtr& round : open) {
        if (answered)
            m_reports.sendReportRecord(*round, reportOf(*round, rates), true);
        else
            m_reports.reportFailure(*round, rc::SendFailed);
    }
}
