#include "snmp_collector/collection_tasks/CSnmpNEMigrationTask.h"

#include "common/result_codes.h"
#include "loggers/cmd_info_logger.h"
#include "messages/commands.h"
#include "messages/qcommon.h"
#include "pm_common/messages.h"
#include "snmp_collector/SnmpCollAppMgr.h"

void CSnmpNEMigrationTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    if (CPMSCommonFunctions::checkUserRightAndTrustDomain(message)) {
        const CCmdInfoLogger scope(message);
        switch (message->header.cmdCode) {
        case cmd::MigrateNEsIn: NEMigration(*message, cmd::NEsMigratedIn); break;
        case cmd::MigrateNEsOut: NEMigration(*message, cmd::NEsMigratedOut); break;
        default: CPMSLogger::writeLog({EnLogLevel::Warn}, "Unknown Op type: %u", message->header.cmdCode);
        }
    }
    ZarvoSetTaskState(3);
}

void CSnmpNEMigrationTask::NEMigration(const ZarvoCmdMSG& message, u32 internalCommand) {
    qcommon::QAsnNEIDList request;
    qcommon::QAsnErrInfoReturn response;
    if (!AsnDecode(request, message.body)) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "ASN Decode Failed for NEMigration()");
        response.result = u32{rc::DecodeFailed};
    } else {
        auto neIds = std::make_shared<NeList>();
        for (const AsnTinyInt id : request) neIds->push_back(id.asUnsigned());
        if (!sendInternalObject(std::move(neIds), 0, internalCommand, kCommandTaskMgr)) {
            CPMSLogger::writeLog({EnLogLevel::Warn}, "Send internal msg in CSnmpNEMigrationTask::NEMigrationIn");
            response.result = u32{rc::Failed};
        }
    }
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
}
