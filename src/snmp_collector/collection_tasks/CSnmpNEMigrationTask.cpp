#include "snmp_collector/collection_tasks/CSnmpNEMigrationTask.h"

#include "collect_core/collections/collector_commands.h"
#include "loggers/cmd_info_logger.h"
#include "messages/commands.h"
#include "pm_common/messages.h"
#include "snmp_collector/SnmpCollAppMgr.h"

void CSnmpNEMigrationTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    if (CPMSCommonFunctions::checkUserRightAndTrustDomain(message)) {
        const CCmdInfoLogger scope(message);
        switch (message->header.cmdCode) {
        case cmd::MigrateNEsIn: handOverNEs(*this, *message, cmd::NEsMigratedIn, kCommandTaskMgr); break;
        case cmd::MigrateNEsOut: handOverNEs(*this, *message, cmd::NEsMigratedOut, kCommandTaskMgr); break;
        default: CPMSLogger::writeLog({EnLogLevel::Warn}, "Unknown Op type: %u", message->header.cmdCode);
        }
    }
    ZarvoSetTaskState(3);
}
