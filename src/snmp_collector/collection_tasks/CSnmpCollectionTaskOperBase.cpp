#include "snmp_collector/collection_tasks/CSnmpCollectionTaskOperBase.h"

#include "loggers/cmd_info_logger.h"
#include "ne_gateway/ne_gateway.h"
#include "pm_common/messages.h"
#include "pm_common/settings.h"
#include "pm_common/texts.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/collections/CSnmpCollDBEngine.h"
#include "snmp_collector/devices/CDevOperation.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"

#include <algorithm>
#include <map>

using namespace qPMSServerCollector;

namespace {

using Task = CSnmpCollectionTaskOperBase;

void warn(const char* text) { CPMSLogger::writeLog({EnLogLevel::Warn}, "%s", text); }

// Decodes the request, has it carried out and answers. operation(task, request, response, message) -> code
template <class Request, class Response, auto operation>
void serve(Task& task, const ZarvoCmdMSG& message, const char* failure) {
    Request request;
    if (!AsnDecode(request, message.body)) {
        const std::string name(typeName(request));
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Decode Failed in CSnmpCollectionTaskOperBase:%s", name.c_str());
        return;
    }
    Response response;
    if (operation(task, request, response, message) != rc::Ok) CPMSLogger::writeLog({EnLogLevel::Info}, "%s", failure);
    CPMSCommonFunctions::sendResponseMsg(&task, response, &message);
}

// The answer to a test is its result, which comes later.
void serveTest(Task& task, const ZarvoCmdMSG& message, const char*) {
    QAsnCreateCollectionReq request;
    if (AsnDecode(request, message.body))
        task.createSNMPTestCollection(request, message);
    else
        warn("Decode Failed in CSnmpCollectionTaskOperBase:QAsnCreateCollectionReq");
}

u32 modify(Task& task, const QAsnModifyCollectionReq& request, QAsnModifyCollectionRsp& response, const ZarvoCmdMSG&) {
    for (const AsnTinyInt operation : request.operationList)
        if (task.modifySNMPCollection(request, operation, response.response) != rc::Ok)
            CPMSLogger::writeLog({EnLogLevel::Info}, "Failed to modify Collection");
    return rc::Ok;
}

// While the stored collections are being loaded.
enum class Entry { None, One };
template <class Response, Entry entry> void notYet(Task& task, const ZarvoCmdMSG& message) {
    Response response;
    if constexpr (requires { response.response.result; }) {
        response.response.result = u32{rc::NotInitialised};
        if (entry == Entry::One) response.response.errList.getOrCreate().Append().errCode = u32{rc::NotInitialised};
    } else
        response.errorResponse = u32{rc::NotInitialised};
    CPMSCommonFunctions::sendResponseMsg(&task, response, &message);
}

constexpr auto upgradeUpdate = [](Task& t, const auto& request, auto& response, const ZarvoCmdMSG& message) {
    return t.updateSNMPCollectionForDeviceUpgrade(request, response.response, message.header.cmdCode);
};

struct Command {
    u32 code;
    const char* received;
    void (*serve)(Task&, const ZarvoCmdMSG&, const char* failure);
    const char* failure;
    void (*notYet)(Task&, const ZarvoCmdMSG&);
};

constexpr Command kCommands[] = {
    {0xB00B6C, "SNMP Collector: Create Collection Request Received ",
     serve<QAsnCreateCollectionReq, QAsnCreateCollectionExRsp,
           [](Task& t, const auto& request, auto& response, const auto&) {
               return t.createSNMPCollection(request, response);
           }>,
     "Failed to create collections", notYet<QAsnCreateCollectionExRsp, Entry::None>},
    {0x7B41, "SNMP Collector: Test Collection Request Received ", serveTest, "",
     notYet<QAsnCreateCollectionExRsp, Entry::One>},
    {0x7B53, "SNMP Collector: Test Collection Request Received ", serveTest, "",
     notYet<QAsnCreateCollectionExRsp, Entry::One>},
    {0xB00B6D, "SNMP Collector: Modify Collection Request Received ",
     serve<QAsnModifyCollectionReq, QAsnModifyCollectionRsp, modify>, "", notYet<QAsnModifyCollectionRsp, Entry::One>},
    {0xB00B6E, "SNMP Collector: Update Collection Status Request Received ",
     serve<QAsnUpdateCollectionStateReq, QAsnUpdateCollectionStateRsp,
           [](Task& t, const auto& request, auto& response, const auto&) {
               return t.updateSNMPCollection(request, response.response);
           }>,
     "Failed to update Collection status", notYet<QAsnUpdateCollectionStateRsp, Entry::One>},
    {0xB00B6F, "SNMP Collector: Delete Collection Request Received ",
     serve<QAsnDeleteCollectionReq, QAsnDeleteCollectionRsp,
           [](Task& t, const auto& request, auto& response, const auto&) {
               return t.deleteSNMPCollection(request, response.response);
           }>,
     "Failed to delete Collection", notYet<QAsnDeleteCollectionRsp, Entry::One>},
    {0x88F6, "SNMP Collector: Delete Collection for Export Request Received ",
     serve<QAsnDeleteCollectionReq, QAsnDeleteCollectionRsp,
           [](Task& t, const auto& request, auto& response, const auto&) {
               return t.deleteSNMPCollectionForExport(request, response.response);
           }>,
     "Failed to delete Collection", notYet<QAsnDeleteCollectionRsp, Entry::One>},
    {EnUpgradeCommand::Start, "SNMP Collector: Start Upgrade Device Collection Request Received",
     serve<QAsnUpdateCollectionStateReq, QAsnUpdateCollectionStateRsp, upgradeUpdate>,
     "Failed to update Collection status", notYet<QAsnUpdateCollectionStateRsp, Entry::None>},
    {EnUpgradeCommand::Rollback, "SNMP Collector: Rollback Upgrade Device Collection Request Received",
     serve<QAsnUpdateCollectionStateReq, QAsnUpdateCollectionStateRsp, upgradeUpdate>,
     "Failed to update Collection status", notYet<QAsnUpdateCollectionStateRsp, Entry::None>},
    {0x81B3, "SNMP Collector: Finish Upgrade Device Collection Request Received",
     serve<QAsnDeleteCollectionReq, QAsnDeleteCollectionRsp,
           [](Task& t, const auto& request, auto& response, const auto&) {
               return t.deleteSNMPCollectionForDeviceUpgrade(request, response.response);
           }>,
     "Failed to update Collection status", notYet<QAsnDeleteCollectionRsp, Entry::None>},
    {0x169C8, "SNMP Collector: Update Trend Status Set Request Received",
     serve<TrendStatus::AsnUpdateTrendStatusStateReq, TrendStatus::AsnUpdateTrendStatusStateRsp,
           [](Task& t, const auto& request, auto& response, const auto&) {
               const u32 code = t.updateActiveTrendStatusSet(request);
               response.errorResponse = code;
               return code;
           }>,
     "Failed to update Trend status in ACTIVE_TREND set!",
     notYet<TrendStatus::AsnUpdateTrendStatusStateRsp, Entry::None>},
};

} // namespace

CSnmpCollectionTaskOperBase::CSnmpCollectionTaskOperBase(ZarvoTaskMgr* manager, const char* name)
    : ZarvoGnlTask(manager, name) {
    std::list<u32> groups;
    CPMSCommonFunctions::convertStringToList(
        CPMSCommonFunctions::getKwtsConfigValue("QORVANE_INDIGROUP_COLLECT_IN_T4100", ""), ',', groups);
    lstHostCollectIndiGroup.insert(groups.begin(), groups.end());
}

void CSnmpCollectionTaskOperBase::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    if (CPMSCommonFunctions::checkUserRightAndTrustDomain(message)) {
        const CCmdInfoLogger scope(message);
        const auto command = std::ranges::find(kCommands, message->header.cmdCode, &Command::code);
        if (command == std::end(kCommands))
            CPMSLogger::writeLog({EnLogLevel::Warn}, "Unknown Op type:, %u", message->header.cmdCode);
        else if (!CMonitoringCollTaskMgr::getInstance().isInitialized()) {
            warn("Initialization of SNMP Collector is in progress, please try again");
            command->notYet(*this, *message);
        } else {
            CPMSLogger::writeLog({EnLogLevel::Info}, "%s", command->received);
            command->serve(*this, *message, command->failure);
        }
    }
    ZarvoSetTaskState(3);
}

u32 CSnmpCollectionTaskOperBase::refuse() {
    CPMSLogger::writeLog({EnLogLevel::Info}, "Base collection op task call!");
    return rc::Failed;
}

// ---- what the tasks share

bool isDestination(const _stPMCollectionInfo& collection) {
    const auto& attributes = collection.oPMRes.lstExtAttr;
    const auto found = std::ranges::find(attributes, "IS_DESTINATION", &_stExtAttr::strKey);
    return found != attributes.end() && found->strValue == "true" &&
           CCommonFunction::IsSLA(collection.oCollectionIndex.ulIndiGroupID);
}

CollectionList getDestinationCollectionList(CollectionList& collections) {
    CollectionList destinations;
    for (auto next = collections.begin(); next != collections.end();) {
        const auto entry = next++;
        if (isDestination(**entry)) destinations.splice(destinations.end(), collections, entry);
    }
    return destinations;
}

CollectionList getSrcCollectionsForFailedDestCollections(CollectionList& collections,
                                                         const CollectionList& failedDestinations) {
    std::multimap<structCollectionIndex, u32> failed; // and its NE
    for (const CollectionPtr& destination : failedDestinations) {
        structCollectionIndex key = destination->oCollectionIndex;
        key.uMonitorInstID = 0;
        failed.emplace(std::move(key), destination->oPMRes.uNeID);
    }
    CollectionList sources;
    AbnormalCollections abnormal;
    for (auto next = collections.begin(); next != collections.end();) {
        const auto entry = next++;
        structCollectionIndex key = (*entry)->oCollectionIndex;
        key.uMonitorInstID = 0;
        const auto [first, last] = failed.equal_range(key);
        if (std::any_of(first, last, [&](const auto& end) { return end.second != (*entry)->oPMRes.uNeID; })) {
            abnormal.add(**entry, EnAbnormal::DeviceFailed, rc::SlaPathFailed);
            sources.splice(sources.end(), collections, entry);
        }
    }
    return sources;
}

u32 SendMessagetoDWVDm(const _stPMCollectionInfo& collection, EnPeriodOnDevice operation) {
    const _stPMCollectionResource& resource = collection.oPMRes;
    const structCollectionIndex& key = collection.oCollectionIndex;
    DevicePtr device;
    if (const u32 code = CSnmpDeviceInfo::getInstance().getDevInfoByDevID(resource.uNeID, device)) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Get dev info Failed. dev Id:%u", resource.uNeID);
        return code;
    }
    std::shared_ptr<const StNeMgrInfo> manager;
    if (const u32 code = CSnmpCollDBEngine::getInstance().getINeMgrInfoByIndiGrpID(key.ulIndiGroupID,
                                                                                   deviceVersion(*device), manager))
        return code;
    if (manager->strPeriodList.find(std::to_string(key.ulGranularity)) == std::string::npos) return rc::Ok;

    QAsnPMSSetPeriodReq request;
    QAsnSetPeriodRes& entry = request.resourceInfo.Append();
    entry.resInfo.strFDN = entry.resInfo.strMOC = AsnOcts(key.strResID);
    entry.resInfo.neID = resource.uNeID;
    entry.resType = {{}, resource.nMainType, resource.nSubType};
    entry.indiGrpId = manager->uNeIndiGroupID;
    entry.period = key.ulGranularity;

    constexpr u32 setPeriod = 0xB00C58, clearPeriod = 0xB00C57;
    NEP::CAsnNECmd command;
    NEP::CNEPHelper::New_SingleNECmdImpl(command, resource.uNeID,
                                         operation == EnPeriodOnDevice::Set ? setPeriod : clearPeriod, request,
                                         std::chrono::seconds(60));
    unsigned long failure = 0;
    QAsnPMSSetPeriodRsp response;
    if (!command.Send() || !command.Receive(failure, response)) {
        CPMSLogger::writeLog({EnLogLevel::Error, rc::SendFailed},
                             "Failed to Send QAsnPMSSetPeriodReq Message to DWV !!!");
        return rc::SendFailed;
    }
    if (failure == 0) return response.result.asUnsigned();
    CPMSLogger::writeLog({EnLogLevel::Error, failure},
                         "Failed to Send QAsnPMSSetPeriodReq. NEP::CAsnNECmd::Receive() returned error");
    return static_cast<u32>(failure);
}
