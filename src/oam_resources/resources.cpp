#include "oam_resources/resources.h"

#include "common/constants.h"
#include "common/result_codes.h"
#include "messages/commands.h"
#include "messages/qpmsoam.h"
#include "oam_resources/communicator.h"
#include "pm_common/failure.h"

using namespace qinvPMSOAM;
using namespace qPMSOAM;
using namespace std::chrono_literals;

namespace {

constexpr CProcID kOamAdapter{4031, 0};
constexpr std::size_t kMostIds = 200; // in one request

u64 sendMessageToAdapter(u32 command, const AsnType& request, AsnTarget response) {
    std::string body;
    if (!AsnEncode(request, body)) return failure(rc::EncodeFailed, "Encode Failed,Function: sendMessageToIP()");
    CmdMSG message(command, kOamAdapter, std::move(body));
    message.header.dstTaskMgrId = 11;
    std::unique_ptr<CmdMSG> reply;
    if (!OAMProxyCommunicator::sendSyncMsg(std::move(message), reply, 600s))
        return failure(rc::SendFailed, "Zarvo synchronous command sending has failed time out: 600 Seconds");
    return AsnDecode(response, reply->body)
               ? 0
               : failure(rc::DecodeFailed, "Decode Failed, Function: COAMMonitoringInstanceTask::sendMessageToAdapter");
}

// The id of a flow's interface contains its NE, which becomes a separate attribute.
std::string_view keyOfNe(std::string_view interfaceKey) {
    return interfaceKey == "FLOW_DEST_IF_RES_ID"  ? DESTINATION_NE_ID
           : interfaceKey == "FLOW_SRC_IF_RES_ID" ? SRC_DEV_ID
                                                  : std::string_view();
}

std::string findDestDevIDFromResID(const std::string& resId) { // "NE=12,PORT=1": "12"
    const std::size_t key = resId.find("NE="), comma = resId.find(',', key);
    return key == resId.npos || comma == resId.npos ? "" : resId.substr(key + 3, comma - key - 3);
}

// Fills the attributes of a record: only those in the response, or also the NEs.
using Fill = void (*)(const QAsnOAMResource&, std::list<_stExtAttr>&);
void fillExtAttr(const QAsnOAMResource& resource, std::list<_stExtAttr>& attributes) {
    for (const auto& [key, value] : resource.resAttr.resAttrLst) attributes.push_back({key.text(), value.text()});
}
void fillExtAttrFromOAMRes(const QAsnOAMResource& resource, std::list<_stExtAttr>& attributes) {
    for (const auto& [key, value] : resource.resAttr.resAttrLst) {
        attributes.push_back({key.text(), value.text()});
        if (const auto neKey = keyOfNe(key.text()); !neKey.empty())
            attributes.push_back({std::string(neKey), findDestDevIDFromResID(value.text())});
    }
}

void addRecords(const QAsnOAMResourceLst& answered, const StResType& type, Fill fill,
                OAMResourceProxy::Resources& result) {
    for (const QAsnOAMResource& resource : answered) {
        stResourceKeyInfo& record = result.emplace_back();
        record.devId = resource.resAttr.neID.asUnsigned();
        record.tdtName = "OAM";
        record.resId = resource.resID.text();
        record.resName = resource.resAttr.resName.text();
        record.mainType = type.mainType;
        record.subType = type.subType;
        fill(resource, record.lstExtAttr);
    }
}

u64 queryTypes(const std::list<StResType>& types, QAsnGetOAMResourceLstReq request, Fill fill,
               OAMResourceProxy::Resources& result) {
    for (const StResType& type : types) {
        request.resType = {{}, type.mainType, type.subType};
        QAsnGetOAMResourceLstRsp response;
        if (const u64 code = sendMessageToAdapter(cmd::GetOAMResources, request, response)) return code;
        addRecords(response.flowResourceLst, type, fill, result);
    }
    return 0;
}

QAsnOAMAttributeItemLst itemsOf(const std::list<_stFilterCondition>& conditions) {
    QAsnOAMAttributeItemLst items;
    for (const auto& [key, value] : conditions) items.push_back({{}, key, value});
    return items;
}

void getMibIndexByResIDList(const OAMResourceProxy::Resources& resources, std::list<StResAttrPair>& pairs) {
    for (const stResourceKeyInfo& resource : resources) {
        std::string instanceId, achId;
        std::list<StResAttrPair> attributes;
        for (const auto& [key, value] : resource.lstExtAttr) {
            if (key == "FLOW_INSTANCE_ID") instanceId = value;
            if (key == "FLOW_ACH_ID") achId = value;
            if (key == "TARGET_FLOW_RES_ID" || key == "SOURCE_TEST_ID" || key == "TARGET_TEST_ID")
                attributes.push_back({key, value});
            if (const auto neKey = keyOfNe(key); !neKey.empty())
                attributes.push_back({std::string(neKey), findDestDevIDFromResID(value)});
        }
        pairs.push_back({resource.resId, instanceId + "." + achId});
        pairs.splice(pairs.end(), attributes);
    }
}

void getInstanceIDByResIDList(const OAMResourceProxy::Resources& resources, std::list<StResAttrPair>& pairs) {
    for (const stResourceKeyInfo& resource : resources)
        for (const auto& [key, value] : resource.lstExtAttr)
            if (key == "FLOW_INSTANCE_ID") {
                pairs.push_back({resource.resId, value});
                break;
            }
}

} // namespace

u64 OAMResourceProxy::getResListByResID(const std::list<StructResFilter>& filters, Resources& result) {
    u64 code = 0; // of the last request that failed; all are sent
    for (auto next = filters.begin(); next != filters.end();) {
        const StResType type{filters.front().mainType, filters.front().subType}; // used for all
        QAsnGetOAMResDetailReq request{.resType = {{}, type.mainType, type.subType}};
        while (next != filters.end() && request.resIDLst.size() < kMostIds) request.resIDLst.push_back(next++->resId);
        LogProcess::Info("Send QCMD_GET_OAM_RES_DETAIL msg,count: " + std::to_string(request.resIDLst.size()));
        QAsnGetOAMResDetailRsp response;
        if (const u64 failed = sendMessageToAdapter(cmd::GetOAMDetails, request, response)) {
            code = failed;
            continue;
        }
        for (QAsnOAMResource& resource : response.flowResourceLst) resource.resAttr.neID = 0;
        addRecords(response.flowResourceLst, type, fillExtAttrFromOAMRes, result);
    }
    return code;
}

u64 OAMResourceProxy::getResListByNeID(const std::list<StResType>& types, u32 neId, Resources& result) {
    QAsnGetOAMResourceLstReq request;
    request.filterNELst.getOrCreate().push_back(neId);
    return queryTypes(types, std::move(request), fillExtAttrFromOAMRes, result);
}

u64 OAMResourceProxy::getResListByNeIDList(int userId, const std::list<StResType>& types, const std::list<int>& neIds,
                                           const std::list<_stFilterCondition>& conditions, Resources& result) {
    QAsnGetOAMResourceLstReq request{.userID = userId};
    request.filterNELst.getOrCreate().assign(neIds.begin(), neIds.end());
    request.filterAtrrLst = itemsOf(conditions);
    return queryTypes(types, std::move(request), fillExtAttrFromOAMRes, result);
}

u64 OAMResourceProxy::getResListByResType(int userId, const std::list<StResType>& types,
                                          const std::list<_stFilterCondition>& conditions, Resources& result) {
    QAsnGetOAMResourceLstReq request{.userID = userId};
    request.filterAtrrLst = itemsOf(conditions);
    return queryTypes(types, std::move(request), fillExtAttr, result);
}

u64 OAMResourceProxy::getCollectSideNEList(int userId, std::list<StructNeInfo>& nes) {
    QAsnGetOAMCollectSideNELstRsp response;
    const QAsnGetOAMCollectSideNELstReq request{.userID = userId};
    if (const u64 code = sendMessageToAdapter(cmd::GetOAMNEs, request, response)) return code;
    for (const QAsnFlowNEInfo& ne : response.collectSideNEList) nes.push_back({ne.neID, ""});
    return 0;
}

u64 OAMResourceProxy::getResourceAttribute(const std::list<StructResFilter>& filters, int attrOperation,
                                           std::list<StResAttrPair>& pairs) {
    Resources resources;
    if (const u64 code = getResListByResID(filters, resources)) return code;
    switch (attrOperation) {
    case 0: getMibIndexByResIDList(resources, pairs); break;
    case 1: getInstanceIDByResIDList(resources, pairs); break;
    default: LogProcess::Warn("Not support the AttributeOperator " + std::to_string(attrOperation));
    }
    return 0;
}
