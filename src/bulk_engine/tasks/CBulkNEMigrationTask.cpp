#include "bulk_engine/tasks/CBulkNEMigrationTask.h"

#include "bulk_engine/entry/bulk_engine.h"
#include "collect_core/collections/collector_commands.h"
#include "loggers/cmd_info_logger.h"
#include "messages/commands.h"
#include "pm_common/messages.h"

void CBulkNEMigrationTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    if (CPMSCommonFunctions::checkUserRightAndTrustDomain(message)) {
        const CCmdInfoLogger scope(message);
        switch (message->header.cmdCode) {
        case cmd::MigrateNEsIn: handOverNEs(*this, *message, cmd::NEsMigratedIn, kOperationTaskMgr); break;
        case cmd::MigrateNEsOut: handOverNEs(*this, *message, cmd::NEsMigratedOut, kOperationTaskMgr); break;
        default: CPMSLogger::writeLog({EnLogLevel::Warn}, "Unknown Op type: %u", message->header.cmdCode);
        }
    }
    ZarvoSetTaskState(3);
}
