#include "snmp_collector/collection_tasks/CQDVSRollBackSNMPTask.h"

#include "collect_core/collections/collector_commands.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/schedule/CSnmpCollectionLoader.h"

void CQDVSRollBackSNMPTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    rollBackCollections(*this, *message, [](const std::list<u32>& neIds) {
        rollBack(neIds, kSnmpCollectorProcess, CSnmpCollectionLoader::createPersistentCollection);
    });
}
