/*
 * Switches IPFPM measurements according to a request. The message is copied into a stPMEnableReq,
 * worker threads apply its items to the devices, and the code of each item is returned under its
 * sequence number. The operation log is written last, also if items have failed.
 */
#include "ipfpm_config/commands/answer.h"
#include "ipfpm_config/commands/config_task.h"
#include "ipfpm_config/commands/operation_log.h"
#include "ipfpm_config/settings.h"
#include "ipfpm_config/workers/config_processors.h"
#include "messages/qpmsoam.h"

using namespace qPMSOAM;

namespace {

// Keeps an absent field apart from one that was sent as 0, which valueOrDefault would not do. The
// workers get nullopt for the former and 0 for the latter.
template <int Tag> std::optional<int> valueOf(const Opt<AsnInt, Tag>& field) {
    return field ? std::optional<int>(*field) : std::nullopt;
}

stPMEnableReq readFromAsnForPM(const QAsnIPFPMEnablePMReq& from) {
    stPMEnableReq request{.iScenes = from.iScenes};
    for (const auto& item : from.enableReqItemLst)
        request.itemList.push_back({.iSeq = item.iSeq,
                                    .neID = item.neID.asUnsigned(),
                                    .strFDN = item.strFDN.valueOrDefault().text(),
                                    .bRoleType = item.irole.valueOrDefault() != 0,
                                    .iMonitorType = item.iMonitorType,
                                    .iInstanceID = item.iInstanceID,
                                    .iTlpType = item.iTlpType,
                                    .iLossMeasEnable = item.iLossMeasEnable,
                                    .iDelayMeasEnable = item.iDelayMeasEnable,
                                    .iMeasType = item.iMeasType,
                                    .iForwardTlpID = valueOf(item.iForwardTlpID),
                                    .ibackwardTlpID = valueOf(item.ibackwardTlpID),
                                    .iTestTime = valueOf(item.iTestTime)});
    return request;
}

// Takes the request by value because its items are moved into the workers. Only iScenes is read
// before that, and the results are fetched after all workers are done.
void ActivateParamToDeviceForPM(stPMEnableReq request, QAsnIPFPMEnablePMRsp& response) {
    CPMEnableProcessor workers(request.iScenes);
    workers.open(std::move(request.itemList), setting("IPFPM_PM_ENABLE_TASK_THREAD_COUNT"));
    workers.wait();
    for (const auto& [sequence, code] : workers.results()) {
        auto& item = response.resultList.Append();
        item.iSeq = sequence;
        // There is only a code here and no text, unlike in the response to a base configuration.
        item.errMsg.errorCode = code;
    }
}

} // namespace

void CIPFPMConfigTask::handleIPFPMPMEnable(const ZarvoCmdMSG& message) {
    answer<QAsnIPFPMEnablePMRsp>(
        *this, message, &QAsnIPFPMEnablePMReq::enableReqItemLst,
        "Decode Failed in QAsnEnablePMReq CIPFPMConfigTask::handleIPFPMPMEnable: ASN Decode Failed, ASN Define: "
        "handleIPFPMPMEnable.",
        "CIPFPMConfigTask::handleIPFPMPMEnable, readFromAsnForPM get the enableReqItemLst is empty",
        [&](const QAsnIPFPMEnablePMReq& request, QAsnIPFPMEnablePMRsp& response) {
            ActivateParamToDeviceForPM(readFromAsnForPM(request), response);
            writeLogMessage(message, request.userID.asUnsigned(), "OPERATION_LOG_IPFPM_PM_ENABLE");
        });
}
