#include "snmp_collector/collection_tasks/CQDVSRollBackSNMPTask.h"

#include "collect_core/collections/collector_commands.h"
#include "collect_core/collections/loading.h"
#include "loggers/cmd_info_logger.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "pm_common/messages.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/schedule/CSnmpCollectionLoader.h"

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
    localiseRows(lstNEID);
}
