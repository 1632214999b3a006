/*
 * Carries out base configuration requests. The message is copied into plain structures, then
 * interface FDNs are exchanged for what the devices need: an index for TLP parameters, probe data
 * for probe items. Only then do worker threads get the items, and their results become the
 * response. The steps share one request structure that each changes in place, so the order
 * matters: once the items are handed over, nothing can be replaced any more.
 */
#include "ipfpm_config/commands/answer.h"
#include "ipfpm_config/commands/config_task.h"
#include "ipfpm_config/commands/interface_indexes.h"
#include "ipfpm_config/commands/operation_log.h"
#include "ipfpm_config/settings.h"
#include "ipfpm_config/workers/config_processors.h"
#include "messages/qpmsoam.h"

using namespace qPMSOAM;
using CIPFPMCommonFunctions::InterfacesByNe;

namespace {

// ---- converting the request

stIPFPMOperatorItem readOperatorItemFromAsn(const QAsnIPFPMOperatorItem& from) {
    stIPFPMOperatorItem item{.iRole = from.iRole, .iOperationType = from.iOperationType};
    for (const auto& param : from.paramItemLst)
        item.paramList.push_back({param.strAttrKey.text(), param.srtValue.text()});
    // Members are operator items themselves, so the recursion copies a tree of any depth. The list
    // is optional in the message; if it is absent, the member list stays empty.
    if (from.memOperatorItemLst)
        for (const auto& member : *from.memOperatorItemLst)
            item.memOperatorList.push_back(readOperatorItemFromAsn(member));
    return item;
}

stIPFPMBaseConfReq readFromAsnForBaseConf(const QAsnConfigIPFPMReq& from) {
    stIPFPMBaseConfReq request{.iScenes = from.iScenes};
    for (const auto& asked : from.configIPFPMReqItemLst) {
        stIPFPMBaseConfItem item{.iSeq = asked.iSeq, .neID = asked.neID.asUnsigned()};
        for (const auto& each : asked.operatorItemLst) item.operatorList.push_back(readOperatorItemFromAsn(each));
        request.itemList.push_back(std::move(item));
    }
    return request;
}

// ---- finding the interfaces that it identifies by FDN

using Matches = bool (*)(const stIPFPMOperatorItem&, const stIPFPMParamItem&);

// The role is checked as well as the key: the same key on an item with another role keeps its
// value.
bool isTlpInterface(const stIPFPMOperatorItem& item, const stIPFPMParamItem& param) {
    return item.iRole == kTlp &&
           (param.strAttrKey == "zxIpfpmDcpTlpIfIndex" || param.strAttrKey == "zxIpfpmDcpTlpExtIfIndex");
}
bool isProbeInterface(const stIPFPMOperatorItem& item, const stIPFPMParamItem& param) {
    return item.iRole == kProbeDcp && param.strAttrKey == "SFP_IF_RESID";
}

// Calls use(item, parameter) for all matching parameters, also those of members.
template <class Use> void forEachParam(std::vector<stIPFPMOperatorItem>& items, Matches matches, const Use& use) {
    for (stIPFPMOperatorItem& item : items) {
        // The callback gets the item that directly holds the parameter, which for a nested one is
        // the member and not the item at the top.
        for (stIPFPMParamItem& param : item.paramList)
            if (matches(item, param)) use(item, param);
        forEachParam(item.memOperatorList, matches, use);
    }
}

// The result is grouped by NE because the lookups take it that way. An FDN that occurs twice is
// also listed twice.
InterfacesByNe interfacesOf(stIPFPMBaseConfReq& request, Matches matches) {
    InterfacesByNe interfaces;
    for (stIPFPMBaseConfItem& item : request.itemList)
        forEachParam(item.operatorList, matches, [&](const auto&, const stIPFPMParamItem& param) {
            interfaces[item.neID].push_back(param.srtValue);
        });
    return interfaces;
}

// Works in two passes, so that the FDNs of an NE can be queried together before any value is
// overwritten. An FDN with index 12 becomes "12", one without an answer "NA". The FDN is lost
// here, so code that needs it must run earlier.
void replaceIfFDNtoIfindex(stIPFPMBaseConfReq& request) {
    const InterfaceIndexes indexes = getIfIndexFromNeMgr(interfacesOf(request, isTlpInterface));
    for (stIPFPMBaseConfItem& item : request.itemList)
        forEachParam(item.operatorList, isTlpInterface,
                     [&](auto&, stIPFPMParamItem& param) { param.srtValue = indexText(indexes, param.srtValue); });
}

void replaceIfFDNtoQuibMeterInfo(stIPFPMBaseConfReq& request) {
    const auto probes = CIPFPMCommonFunctions::GetQuiMeterInfofromNemgr(interfacesOf(request, isProbeInterface));
    for (stIPFPMBaseConfItem& item : request.itemList)
        forEachParam(item.operatorList, isProbeInterface, [&](stIPFPMOperatorItem& on, const stIPFPMParamItem& param) {
            // The probe goes to the item, while the parameter keeps its FDN. If the lookup found
            // nothing, the item stays as it was and is still sent on.
            if (const auto probe = probes.find(param.srtValue); probe != probes.end()) on.probe = probe->second;
        });
}

void ActivateParamToDeviceForBaseConf(stIPFPMBaseConfReq request, QAsnConfigIPFPMRsp& response) {
    CIPFPMBaseConfProcessor workers(request.iScenes);
    workers.open(std::move(request.itemList), setting("IPFPM_BASE_CONF_TASK_THREAD_COUNT"));
    // The results are read only after the workers have finished.
    workers.wait();
    for (const stIPFPMConfResult& result : workers.results()) {
        auto& item = response.resultList.Append();
        item.iSeq = result.iSeq;
        // Without errInfo the item's error fields keep their defaults, which is how a success is
        // reported.
        if (result.errInfo) setErrorResponse(item.errMsg, result.errInfo->errorCode, result.errInfo->errorText);
    }
}

} // namespace

void CIPFPMConfigTask::handleIPFPMBaseConfig(const ZarvoCmdMSG& message) {
    answer<QAsnConfigIPFPMRsp>(
        *this, message, &QAsnConfigIPFPMReq::configIPFPMReqItemLst,
        "CIPFPMConfigTask::handleIPFPMBaseConfig: Decode Failed in QAsnConfigIPFPMReq",
        "CIPFPMConfigTask::handleIPFPMBaseConfig, readFromAsnForBaseConf get the configIPFPMReqItemLst is empty",
        [&](const QAsnConfigIPFPMReq& received, QAsnConfigIPFPMRsp& response) {
            stIPFPMBaseConfReq request = readFromAsnForBaseConf(received);
            replaceIfFDNtoIfindex(request);
            replaceIfFDNtoQuibMeterInfo(request);
            ActivateParamToDeviceForBaseConf(std::move(request), response);
            // Written after the devices were handled and whatever the results of the items are.
            writeLogMessage(message, received.userID.asUnsigned(), "OPERATION_LOG_IPFPM_BASIC_CONFIG");
        });
}
