#include "snmp_collector/collection_tasks/CQDVSRollBackSNMPTask.h"

#include "collect_core/collections/loading.h"
#include "data_store/query.h"
#include "loggers/cmd_info_logger.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "pm_common/messages.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/schedule/CSnmpCollectionLoader.h"

namespace {

constexpr u32 kSingleForm = 17;

struct StatusPair { // as exported, and as collected here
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

// The statuses that stand for one another: each has a second form, but for 17.
u32 secondForm(u32 status) { return status == kSingleForm ? status : status + 1; }

// As it is collected from now on.
CollectionPtr localised(const CollectionPtr& exported) {
    auto collection = std::make_shared<_stPMCollectionInfo>(*exported);
    const bool isServedByBoth = exported->uMonitorStatus >= EnCollectionStatus::ExportMonitoring;
    collection->usQDVSInstance = isServedByBoth ? 2 : 0; // and stays so
    for (EnCollectionStatus* status : {&collection->uMonitorStatus, &collection->uTCAMonitorStatus})
        for (const auto& [from, to, failure] : kStatuses)
            if (const u32 stored = static_cast<u32>(*status); stored == from || stored == secondForm(from)) {
                *status = EnCollectionStatus{to};
                break;
            }
    return collection;
}

} // namespace

void CQDVSRollBackSNMPTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    if (CPMSCommonFunctions::checkUserRightAndTrustDomain(message)) {
        const CCmdInfoLogger scope(message);
        if (message->header.cmdCode == cmd::RollBackRemote) {
            handleQDVSRollBack(*message);
            Pms_Server_Collector::AsnRollbackCollectorRsp response; // the sender counts on a 0, whatever has happened
            CPMSCommonFunctions::sendResponseMsg(this, response, message);
        } else
            CPMSLogger::writeLog({EnLogLevel::Warn}, "Wrong Command Code received");
    }
    ZarvoSetTaskState(3);
}

void CQDVSRollBackSNMPTask::handleQDVSRollBack(const ZarvoCmdMSG& message) {
    Pms_Server_Collector::AsnRollbackCollectorReq request;
    if (!AsnDecode(request, message.body)) {
        CPMSLogger::writeLog({EnLogLevel::Error, rc::DecodeFailed},
                             "ASN Decode Failed, ASN Structure: AsnRollbackCollectorReq");
        return;
    }
    std::list<u32> lstNEID;
    for (const AsnInt id : request.neIDList) lstNEID.push_back(id.asUnsigned());
    CollectionList collections;
    if (!lstNEID.empty())
        if (const u32 code = getCollectionbyNElst(kSnmpCollectorProcess, lstNEID, collections);
            code != rc::Ok && code != rc::NoRows) {
            CPMSLogger::writeLog({EnLogLevel::Error, code}, "Failed in getCollectionbyNElst()");
            return;
        }
    if (collections.empty()) {
        CPMSLogger::writeLog({EnLogLevel::Error, rc::EmptyInput}, "Collection list is empty!!");
        return;
    }
    for (CollectionPtr& collection : collections) collection = localised(collection);
    if (const u32 code = CSnmpCollectionLoader::createPersistentCollection(collections)) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Failed to Schedule Collection list");
        return;
    }
    for (const auto& [from, to, failure] : kStatuses)
        if (const u32 code = updateCollectionDB(from, to, lstNEID))
            CPMSLogger::writeLog({EnLogLevel::Error, code}, "%s", failure);
}

u32 CQDVSRollBackSNMPTask::updateCollectionDB(u32 from, u32 to, const std::list<u32>& neIds) {
    dao::CSqlSession session;
    const auto status = session.Update(from == kSingleForm ? "CQDVSRollBackSNMPTaskDAO::updateCollectionDB__WrapSql1"
                                                           : "CQDVSRollBackSNMPTaskDAO::updateCollectionDB__WrapSql",
                                       {{"nToMonitorStatus", to},
                                        {"nFromMonitorStatus", from},
                                        {"in_nFromMonitorStatus_1", secondForm(from)},
                                        {"neIds", neIds}});
    return status.GetErrCode() == 0 ? rc::Ok : rc::IndexFailed;
}
