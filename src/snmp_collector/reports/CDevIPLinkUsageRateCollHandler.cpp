/*
 * Turns a batch of rounds into one usage rate request and the answers into one report per round.
 * The rates are merged into a map first, and each round then looks up its own entry. A round
 * without an entry is still reported, with an invalid value. If there is no map at all, the rounds
 * of the batch are reported as failed.
 */
#include "snmp_collector/reports/CDevIPLinkUsageRateCollHandler.h"

#include "loggers/pms_logger.h"
#include "messages/commands.h"
#include "messages/qinvpmsreschange.h"
#include "ne_gateway/ne_gateway.h"
#include "snmp_collector/polling/CDataCollectionHandler.h"
#include "snmp_collector/polling/record_parts.h"
#include "snmp_collector/reports/CDevIPLinkUsageRateProcessor.h"
#include "snmp_collector/settings.h"

#include <cstdlib>

using namespace qinvPMSResChange;
using namespace std::chrono_literals;

namespace {

ReportPtr reportOf(const StCollectRound& round, const std::unordered_map<std::string, std::string>& rates) {
    const CollectionPtr collection = round.pCollectTask->pStPMCollection->get();
    const structCollectionIndex& index = collection->oCollectionIndex;
    // The key has to match the resource ID in the answer, which holds the NE ID for the groups
    // that NE managers answer.
    const std::string key = CDevIPLinkUsageRateProcessor::isAnsweredByNEManager(index.ulIndiGroupID)
                                ? std::to_string(collection->oPMRes.uNeID)
                                : index.strResID;
    const auto rate = rates.find(key);
    ReportPtr record = newReport(round);
    record->varNEMonitorTime = round.varCollectTime;
    for (const CollectPlan::Indicator& indicator : round.pCollectRes->pPlan->lstSnmpIndiConf) {
        StIndicatorValue value = describe(*indicator.pInfo);
        // CHAAPDataCollectProcessor replaces values of this unit by the latest one instead of
        // adding them up.
        value.strUnit = "number";
        long double number = rate == rates.end() ? FORMULA_INVALID_VALUE : std::strtold(rate->second.c_str(), nullptr);
        checkMaxMinValue(*indicator.pInfo, number);
        // The text of the answer is passed on unchanged, and the number just decides whether it is
        // valid. Without a rate the number must still be invalid here, because `rate` is then the
        // end iterator and must not be read.
        value.strValue = isInvalidValue(number) ? std::string(INVALID_VALUE_TEXT) : rate->second;
        record->lstIndiValue.push_back(std::move(value));
    }
    return record;
}

} // namespace

CDevIPLinkUsageRateCollHandler::CDevIPLinkUsageRateCollHandler(CDataCollectionHandler& reports)
    : m_reports(reports),
      m_uTimeout(setting("DEVIPLINK_TIMEOUT")) {}

void CDevIPLinkUsageRateCollHandler::handleDataCollectionReq(u32 answeringProcess, std::span<const RoundPtr> batch) {
    std::optional<Rates> rates;
    std::string reason;
    // An exception is turned into a reason, so that the rounds below still get their failure
    // reports.
    try {
        rates = processCollectionRequest(answeringProcess, batch, reason);
    } catch (const std::exception& e) {
        reason = e.what();
    }
    for (const RoundPtr& round : batch) {
        if (rates) {
            m_reports.sendReportRecord(*round, reportOf(*round, *rates), true);
            continue;
        }
        const structCollectionIndex index = round->pCollectTask->pStPMCollection->get()->oCollectionIndex;
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "Failed to get Usage Rate for Indicator group:%u Error Messg:%s, strResID:%s",
                             index.ulIndiGroupID, reason.c_str(), index.strResID.c_str());
        m_reports.reportFailure(*round, rc::SendFailed);
    }
}

// Each NE manager answers for its own resources, so only all answers together show which resources have no rate.
std::optional<CDevIPLinkUsageRateCollHandler::Rates>
CDevIPLinkUsageRateCollHandler::processCollectionRequest(u32 answeringProcess, std::span<const RoundPtr> batch,
                                                         std::string& reason) const {
    QAsnPMSGetResUsableRateReq request;
    for (const RoundPtr& round : batch) {
        const CollectionPtr collection = round->pCollectTask->pStPMCollection->get();
        // The request has a single interval for its resources, and the last round sets it. This is
        // why a batch must not mix periods.
        request.iInteval = collection->oCollectionIndex.ulGranularity;
        auto& resource = request.lstStrResID.Append();
        resource.strFDN = AsnOcts(collection->oCollectionIndex.strResID);
        resource.neID = collection->oPMRes.uNeID;
    }
    std::unique_ptr<CAsnCmd> command;
    // The fixed process gets one command with the configured timeout. Otherwise the helper gets
    // the resource list with its NE IDs and a limit of 60 seconds, and the number in
    // answeringProcess isn't passed on.
    if (answeringProcess == CDevIPLinkUsageRateProcessor::kFixedProcess) {
        const CProcID process{static_cast<u16>(answeringProcess), 0};
        command = std::make_unique<CAsnPhyCmd>(cmd::GetUsageRates, request, process, m_uTimeout);
    } else {
        auto toManagers = std::make_unique<NEP::CAsnNECmd>();
        NEP::CNEPHelper::New_MultiNECmdImpl(*toManagers, cmd::GetUsageRates, request, request.lstStrResID, 60s);
        command = std::move(toManagers);
    }
    command->Send();

    std::optional<Rates> rates;
    unsigned long code = 0;
    QAsnPMSGetResUsableRateRsp response;
    // A bad answer is skipped and doesn't spoil the others. If one manager fails and another
    // returns three rates, the result has three entries, and the first manager's resources get
    // invalid values. The reason then goes unused, as it is logged only when no answer was valid.
    while (command->Receive(code, response)) {
        if (code != 0 || response.iTotalErrCode != 0 || response.lstResUsableRateList.empty()) {
            CPMSLogger::writeLog({EnLogLevel::Error, code}, "FAILED to get Response for Device Usage rate");
            reason = response.strTotalErrStr.text();
            continue;
        }
        // Created with the first valid answer, so that nullopt keeps meaning that there was none.
        if (!rates) rates.emplace();
        for (const QAsnPMSResUsableRate& rate : response.lstResUsableRateList)
            rates->insert_or_assign(rate.strResID.text(), rate.strResUsableRate.text());
    }
    return rates;
}
