/*
 * Finds out how a flow, given by its inner addresses and a list of interfaces, passes through the
 * network. The request becomes one stDetectFlowItem that all steps share: it gets an instance ID,
 * then interface indexes from the inventory, and then goes through a forward and a backward pass.
 * Each pass creates a detection on the devices, queries it and deletes it again. Whatever the
 * workers leave in the item's flow information becomes the response, but only if both passes
 * succeed; otherwise the client gets a code and the name of the failed pass.
 */
#include "common/resource_list.h"
#include "dbgate/dbgate.h"
#include "device_info/lookups.h"
#include "ipfpm_config/commands/answer.h"
#include "ipfpm_config/commands/config_task.h"
#include "ipfpm_config/settings.h"
#include "ipfpm_config/workers/detect_processor.h"
#include "loggers/asn_info_logger.h"
#include "messages/qpmsoam.h"
#include "pm_common/database.h"
#include "pm_common/devices.h"
#include "pm_common/failure.h"
#include "pm_common/inventory.h"

#include <cstdlib>
#include <set>

using namespace qPMSOAM;
using std::to_string;

namespace {

// ---- the flow and its interfaces

bool hasProbe(const QAsnIFAttrInfo& interface) {
    // The first attribute with this name decides. Its text is read as a number: "1" means a probe,
    // while "0" and text that does not start with a number, such as "true", mean none.
    if (interface.poExAttrList)
        for (const auto& attribute : *interface.poExAttrList)
            if (attribute.name.text() == "IS_QUIB_METER") return std::atoi(attribute.value.c_str()) != 0;
    return false;
}

stDetectFlowItem readFromAsnForDetectFlow(const QAsnDetectFlowInfobyIFReq& request) {
    stDetectFlowItem item{.iTimeRange = request.timeRange};
    item.oFlowInfo.strInnerSrcAddr = request.innerSrcAddr.text();
    item.oFlowInfo.strInnerDstAddr = request.innerDstAddr.text();
    for (const auto& interface : request.lstIFAttrInfo)
        item.lstIFInfo.push_back({.strIfName = interface.ifName.text(),
                                  .strIfFDN = interface.ifFDN.text(),
                                  .neID = interface.neID.asUnsigned(),
                                  .iIsQuibMeter = hasProbe(interface)});
    return item;
}

// The ID is returned through the parameter and must only be used if the result is Ok.
u32 GenerateFlowInstId(u32& id) {
    const std::string counter = "GtpFlowIdentifyInstID";
    dao::CSqlSession session;
    if (CCommonDBInterface::getMaxId(counter, id, 1, session) != rc::Ok)
        return failure(rc::NoFlowInstanceId, "Get maxID for Column Name: " + counter);
    LogProcess::Warn("Get the flowInstance ID:" + to_string(id));
    return rc::Ok;
}

// ---- their indexes, from the inventory

constexpr int kInterface = 6, kAnySubType = -1;

using InterfacesByFamily = std::map<std::string, std::list<StructResFilter>>; // of devices, by TDT name

// Looks up the family once per NE, however many of its interfaces are listed: for interfaces on
// NEs 7, 7 and 9 there are two lookups. Interfaces of an NE without a known family are left out of
// the result, so it is empty if no family was found at all.
InterfacesByFamily GetTDTName2IFMap(const std::vector<stDetectIFInfo>& interfaces) {
    InterfacesByFamily families;
    std::map<u32, std::string> known; // by NE
    for (const stDetectIFInfo& interface : interfaces) {
        // The entry is made before the lookup and stays empty if that fails. An NE that failed is
        // therefore neither asked for nor logged again.
        const auto [family, isNew] = known.try_emplace(interface.neID);
        if (isNew) {
            std::list<stDevProperty> device;
            dao::CSqlSession session;
            const u32 code = PMSGetDevProperty({interface.neID}, device);
            if (code == rc::Ok && !device.empty())
                CPMSCommonDBUtility::getTDTNameByDeviceTypeID(device.front().iDevTypeID, family->second, session);
            if (family->second.empty())
                LogProcess::Error(code, "Failed to get device type,DevID:" + to_string(interface.neID));
        }
        if (!family->second.empty())
            families[family->second].push_back(
                {kInterface, kAnySubType, interface.strIfFDN, static_cast<int>(interface.neID)});
    }
    return families;
}

// Returns 0 or a code. If the devices belong to several families, it is the result of the last one.
u32 GetRSGIFIndexInfo(std::vector<stDetectIFInfo>& interfaces) {
    // The attribute is queried per family because resource type and TDT name differ between
    // families. One that fails is logged and the others still get their indexes.
    constexpr int interfaceIndex = 0;
    const InterfacesByFamily families = GetTDTName2IFMap(interfaces);
    if (families.empty()) return failure(rc::NoInterfaceType, "No IF resource to get IFIndex!");
    u32 code = rc::Ok;
    for (const auto& [tdtName, filters] : families) {
        u32 resourceType = 0;
        code = static_cast<u32>(CPMSCommonDBUtility::getResTypeIdByTDTNameAndMainTypeSubType(
            tdtName, kInterface, kAnySubType, resourceType));
        if (code != rc::Ok) {
            LogProcess::Error(code, "Fail to get PMS ResTypeID.TDTName:" + tdtName);
            continue;
        }
        std::list<StResAttrPair> indexes;
        code = CLoadResourceCommonInterface::getResourceAttribute(
            resourceType, tdtName, ZarvoCommonDBUtility::GetAdminID(), filters, interfaceIndex, indexes);
        if (code != rc::Ok || indexes.empty())
            LogProcess::Error(rc::NoInterfaceIndex,
                              "Failed to get IF index.ResTypeID:" + to_string(resourceType) + "TDTName:" + tdtName);
        // The answers are matched by FDN and not by position. An interface without an answer keeps
        // the strIfIndex it had.
        for (const StResAttrPair& index : indexes)
            for (stDetectIFInfo& interface : interfaces)
                if (interface.strIfFDN == index.resId) interface.strIfIndex = index.attrValue;
    }
    return code;
}

// ---- both directions

u32 DetectFlowByRSGIFLst(stDetectFlowItem& item) {
    CIPFPMDetectProcessor workers(setting("IPFPM_BASE_CONF_TASK_THREAD_COUNT"));
    // SetDetectConfigOnDev serves for both creating and deleting; iOperation tells it which, so it
    // has to be set before each call.
    item.iOperation = kCreate;
    if (const u32 code = workers.SetDetectConfigOnDev(item))
        return failure(code, "set detect config on device failed!");
    item.iOperation = kQuery;
    // The result is kept until the detection has been deleted, so that a failed query does not
    // leave it on the devices. A failed deletion is only logged and does not spoil a good result.
    const u32 result = workers.QueryFlowDetectResult(item);
    item.iOperation = kDelete;
    if (const u32 code = workers.SetDetectConfigOnDev(item))
        LogProcess::Error(code, "Delete detect config on device failed!");
    return result;
}

void ExChangeDetectSrcDstIP(stDetectFlowInfo& flow) {
    std::swap(flow.strInnerSrcAddr, flow.strInnerDstAddr);
    std::swap(flow.strOuterSrcAddr, flow.strOuterDstAddr);
}

// The outcome of a detection. Ok with an empty text is a success; otherwise the text goes to the
// client and names the pass that failed, or is empty if the failure came before the first pass.
struct Failure {
    u32 code = rc::Ok;
    const char* where = "";
};

// The order is fixed: the indexes must be known before duplicates can be recognised, and
// duplicates must be gone before anything is created on a device.
Failure detect(stDetectFlowItem& item) {
    if (item.lstIFInfo.empty()) return {failure(rc::InvalidDeviceId, "Can not find RSG list.")};
    if (const u32 code = GenerateFlowInstId(item.oFlowInfo.iFlowInstID)) return {code};
    if (const u32 code = GetRSGIFIndexInfo(item.lstIFInfo)) return {code};
    std::set<std::pair<u32, std::string>> known; // undoing a rejected duplicate would also end the first one
    // Two interfaces count as the same if NE and index agree, even if their FDNs differ: of two
    // entries with NE 7 and index "12" the second is dropped. The set refuses a pair that it
    // already holds, and that refusal selects the entry for removal.
    std::erase_if(item.lstIFInfo, [&](const auto& one) { return !known.emplace(one.neID, one.strIfIndex).second; });
    const auto interfaces = item.lstIFInfo; // each pass only keeps those that accepted it
    item.oFlowInfo.iDirection = 1;
    if (const u32 code = DetectFlowByRSGIFLst(item))
        return {failure(code, "Failed to detect forward flow info by RSG info."), "FORWARD_DETECT"};
    item.lstIFInfo = interfaces;
    item.oFlowInfo.iDirection = 2;
    // Traffic in the backward direction has source and destination exchanged, so the workers must
    // see them that way round.
    ExChangeDetectSrcDstIP(item.oFlowInfo);
    if (const u32 code = DetectFlowByRSGIFLst(item))
        return {failure(code, "Failed to detect backward flow info by RSG info."), "BACKWARD_DETECT"};
    // Restores the forward view, in which the response reports the addresses. After a failed
    // backward pass they stay exchanged, which does not matter because the response is then not
    // filled from them.
    ExChangeDetectSrcDstIP(item.oFlowInfo);
    return {};
}

QAsnIFAttrInfoLst interfacesOf(const std::vector<stDetectIFInfo>& found) {
    QAsnIFAttrInfoLst interfaces;
    for (const auto& each : found)
        interfaces.push_back({.neID = each.neID, .ifName = each.strIfName, .ifFDN = each.strIfFDN});
    return interfaces;
}

QAsnDetectFlowInfobyIFRsp fillDetectFlowResponse(const stDetectFlowInfo& flow) {
    return {.outerSrcAddr = flow.strOuterSrcAddr,
            .outerDstAddr = flow.strOuterDstAddr,
            .outerSrcPort = flow.iOuterSrcPort,
            .outerDstPort = flow.iOuterDstPort,
            .protocol = flow.iProtocol,
            .dscp = flow.iDscp,
            .forwardGtpID = flow.strForwardGtpID,
            .backwardGtpID = flow.strBackwardGtpID,
            .forwardIFList = interfacesOf(flow.lstForwardIF),
            .backwardIFList = interfacesOf(flow.lstBackwardIF)};
}

} // namespace

void CIPFPMConfigTask::HandleDetectFlowInfo(const ZarvoCmdMSG& message) {
    QAsnDetectFlowInfobyIFReq request;
    QAsnDetectFlowInfobyIFRsp response;
    // Starts as a failure, so a request that cannot be decoded needs no branch of its own.
    Failure result{rc::DecodeFailed};
    if (decode(message, request, "Decode Failed in oQAsnDetectFlowInfobyIFReq")) {
        CAsnInfoLogger::logAsnInfo(request, 0, EnLogLevel::Info);
        stDetectFlowItem item = readFromAsnForDetectFlow(request);
        result = detect(item);
        if (result.code == rc::Ok) response = fillDetectFlowResponse(item.oFlowInfo);
    }
    // Must come after the response was filled, since that assignment replaces the whole object
    // including errMsg. It also runs on success, with Ok and an empty text.
    setErrorResponse(response.errMsg, result.code, result.where);
    CAsnInfoLogger::logAsnInfo(response, 0, EnLogLevel::Info);
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
}
