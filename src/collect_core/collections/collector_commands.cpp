#include "collect_core/collections/collector_commands.h"

#include "collect_core/collections/collection_claim.h"
#include "collect_core/collections/follow_ups.h"
#include "collect_core/collections/loading.h"
#include "collect_core/collections/retry_while_away.h"
#include "dbgate/dbgate.h"
#include "loggers/cmd_info_logger.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "messages/qpmsreschange.h"
#include "pm_common/messages.h"
#include "pm_common/texts.h"

namespace {

constexpr u32 kSingleForm = 17;

struct StatusPair { // status while exported, and when collected here
    u32 from, to;
    const char* failure;
};
constexpr StatusPair kStatuses[] = {
    {17, 1, "Failed to update the collection status"},
    {11, 1, "Failed to update the EXPORT_RUNNING information."},
    {13, 2, "Failed to update the EXPORTING_SUSPENDED information."},
    {15, 0, "Failed to update the EXPORTING_NOTSTARTED information."},
    {18, 3, "Failed to update the EXPORTING_TERMINATED information."},
    {20, 4, "Failed to Update the EXPORTING_PARTIALLY_RUNNING information."},
};

// Each status has a second form that means the same, except 17.
u32 secondForm(u32 status) { return status == kSingleForm ? status : status + 1; }

// The collection as it is collected here from now on.
CollectionPtr localised(const CollectionPtr& exported) {
    auto collection = std::make_shared<_stPMCollectionInfo>(*exported);
    const bool isServedByBoth = exported->uMonitorStatus >= EnCollectionStatus::ExportMonitoring;
    collection->usQDVSInstance = isServedByBoth ? 2 : 0; // remains in effect
    for (EnCollectionStatus* status : {&collection->uMonitorStatus, &collection->uTCAMonitorStatus})
        for (const auto& [from, to, failure] : kStatuses)
            if (const u32 stored = static_cast<u32>(*status); stored == from || stored == secondForm(from)) {
                *status = EnCollectionStatus{to};
                break;
            }
    return collection;
}

void localiseRows(const std::list<u32>& neIds) {
    dao::CSqlSession session;
    for (const auto& [from, to, failure] : kStatuses) {
        const auto status = session.Update("rollback::localiseRows", {{"nToMonitorStatus", to},
                                                                      {"nFromMonitorStatus", from},
                                                                      {"secondForm", secondForm(from)},
                                                                      {"neIds", neIds}});
        if (status.GetErrCode() != 0) CPMSLogger::writeLog({EnLogLevel::Error, rc::IndexFailed}, "%s", failure);
    }
}

} // namespace

void rollBack(const std::list<u32>& neIds, u16 process, u32 (*collect)(const CollectionList&)) {
    CollectionList collections;
    u32 code = rc::Ok;
    const CollectionClaim claim(collections, [&] {
        if (!neIds.empty()) retryWhileDatabaseIsAway([&] { code = getCollectionbyNElst(process, neIds, collections); });
    });
    if (code != rc::Ok && code != rc::NoRows) return LogProcess::Error(code, "Failed in getCollectionbyNElst()");
    if (collections.empty()) return LogProcess::Error(rc::EmptyInput, "Collection list is empty!!");
    for (CollectionPtr& collection : collections) collection = localised(collection);
    code = collect(collections);
    if (code != rc::Ok) return LogProcess::Error(code, "Failed to Schedule Collection list");
    retryWhileDatabaseIsAway([&] { localiseRows(neIds); });
}

std::list<StResMibIndex> mibIndexesOf(const qPMSResChange::QAsnMibIndexChangedRpt& report) {
    std::list<StResMibIndex> resources;
    for (const auto& [resource, mibIndex] : report.changedResMibIndexPairList) {
        StResMibIndex& changed = resources.emplace_back(StResMibIndex{resource.strFDN, mibIndex});
        CPMSCommonFunctions::ParseAndGetMainTypeAndSubType(resource.strMOC, changed.nMainTypeID, changed.nSubTypeID);
        CPMSLogger::writeLog({EnLogLevel::Info},
                             "EXT_API Interface:updateMibIndex Resource Details:: ResID:%s, MibIndex:%s",
                             changed.strResID.c_str(), changed.strMibIndex.c_str());
    }
    return resources;
}

static void handOver(ZarvoTask& task, const ZarvoCmdMSG& message, u32 internalCommand) {
    qcommon::QAsnNEIDList request;
    qcommon::QAsnErrInfoReturn response;
    if (!AsnDecode(request, message.body)) {
        LogProcess::Warn("ASN Decode Failed, ASN Define: QAsnNEIDList");
        response.result = u32{rc::DecodeFailed};
    } else {
        auto neIds = std::make_shared<MigratedNEs>();
        for (const AsnTinyInt id : request) neIds->push_back(id.asUnsigned());
        if (!sendInternalObject(std::move(neIds), 0, internalCommand)) {
            LogProcess::Warn("Send internal msg in CSnmpNEMigrationTask::NEMigrationIn");
            response.result = u32{rc::Failed};
        }
    }
    CPMSCommonFunctions::sendResponseMsg(&task, response, &message);
}

void handOverNEs(ZarvoTask& task, const ZarvoCmdMSG& message) {
    if (CPMSCommonFunctions::checkUserRightAndTrustDomain(&message)) {
        const CCmdInfoLogger scope(&message);
        switch (message.header.cmdCode) {
        case cmd::MigrateNEsIn: handOver(task, message, cmd::NEsMigratedIn); break;
        case cmd::MigrateNEsOut: handOver(task, message, cmd::NEsMigratedOut); break;
        default: CPMSLogger::writeLog({EnLogLevel::Warn}, "Unknown Op type: %u", message.header.cmdCode);
        }
    }
    task.ZarvoSetTaskState(3);
}

u32 getCollectionsOf(const MigratedNEs& neIds, u16 process, CollectionList& collections) {
    u32 code = rc::Ok;
    retryWhileDatabaseIsAway([&] { code = getCollectionbyNElst(process, neIds, collections); });
    collections.remove_if([](const CollectionPtr& one) { // collected only by the remote PM system
        return one->uMonitorStatus >= EnCollectionStatus::QdvsMonitoring &&
               one->uMonitorStatus < EnCollectionStatus::ExportMonitoring;
    });
    return code;
}

void rollBackCollections(ZarvoTask& task, const ZarvoCmdMSG& message,
                         const std::function<void(const std::list<u32>& neIds)>& rollBack) {
    if (CPMSCommonFunctions::checkUserRightAndTrustDomain(&message)) {
        const CCmdInfoLogger scope(&message);
        if (message.header.cmdCode == cmd::RollBackRemote) {
            Pms_Server_Collector::AsnRollbackCollectorReq request;
            if (AsnDecode(request, message.body)) {
                std::list<u32> neIds;
                for (const AsnInt id : request.neIDList) neIds.push_back(id.asUnsigned());
                FollowUps::inDatabase().add([=] { rollBack(neIds); });
            } else
                LogProcess::Error(rc::DecodeFailed, "ASN Decode Failed, ASN Structure: AsnRollbackCollectorReq");
            Pms_Server_Collector::AsnRollbackCollectorRsp response; // the sender expects 0, whatever has happened
            CPMSCommonFunctions::sendResponseMsg(&task, response, &message);
        } else
            LogProcess::Warn("Wrong Command Code received");
    }
    task.ZarvoSetTaskState(3);
}
