/*
 * Passes each received command to handOverNEs, together with the task itself.
 */
#include "snmp_collector/collection_tasks/CSnmpNEMigrationTask.h"

#include "collect_core/collections/collector_commands.h"

void CSnmpNEMigrationTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) { handOverNEs(*this, *message); }
