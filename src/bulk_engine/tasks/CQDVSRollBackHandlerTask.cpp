#include "bulk_engine/tasks/CQDVSRollBackHandlerTask.h"

#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "collect_core/collections/collector_commands.h"
#include "collect_core/collections/loading.h"
#include "loggers/cmd_info_logger.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "pm_common/messages.h"

void CQDVSRollBackHandlerTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    if (CPMSCommonFunctions::checkUserRightAndTrustDomain(message)) {
        const CCmdInfoLogger scope(message);
        if (message->header.cmdCode == cmd::RollBackRemote) {
            handleQDVSRollBack(*message);
            Pms_Server_Collector::AsnRollbackCollectorRsp response; // the sender counts on a 0, whatever has happened
            CPMSCommonFunctions::sendResponseMsg(this, response, message);
        } else
            LogProcess::Warn("Wrong Command Code received");
    }
    ZarvoSetTaskState(3);
}

void CQDVSRollBackHandlerTask::handleQDVSRollBack(const ZarvoCmdMSG& message) {
    Pms_Server_Collector::AsnRollbackCollectorReq request;
    if (!AsnDecode(request, message.body))
        return LogProcess::Error(rc::DecodeFailed, "ASN Decode Failed, ASN Structure: AsnRollbackCollectorReq");
    std::list<u32> neIds;
    for (const AsnInt id : request.neIDList) neIds.push_back(id.asUnsigned());
    CollectionList collections, failed;
    if (!neIds.empty())
        if (const u32 code = getCollectionbyNElst(kBulkCollectorProcess, neIds, collections);
            code != rc::Ok && code != rc::NoRows)
            return LogProcess::Error(code, "Failed in getCollectionbyNElst()");
    if (collections.empty()) return LogProcess::Error(rc::EmptyInput, "Collection list is empty!!");
    for (CollectionPtr& collection : collections) collection = localised(collection);
    _StColOperResponse response;
    if (const u32 code = COperationHandlerTask::createCollection(collections, failed, response, true))
        return LogProcess::Error(code, "Failed to Schedule Collection list");
    localiseRows(neIds);
}
