/*
 * Passes received commands to handOverNEs, together with the task itself.
 */
#include "bulk_engine/tasks/CBulkNEMigrationTask.h"

#include "collect_core/collections/collector_commands.h"

void CBulkNEMigrationTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) { handOverNEs(*this, *message); }
