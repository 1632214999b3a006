#include "snmp_collector/collection_tasks/CQDVSRollBackSNMPTask.h"

#include "collect_core/collections/collector_commands.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/schedule/CSnmpCollectionLoader.h"

// Collections whose device can't be read now are loaded later. This and the next start need the changed rows of all.
static u32 collect(const CollectionList& collections) {
    CSnmpCollectionLoader::createPersistentCollection(collections);
    return rc::Ok;
}

void CQDVSRollBackSNMPTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    rollBackCollections(*this, *message,
                        [](const std::list<u32>& neIds) { rollBack(neIds, kSnmpCollectorProcess, collect); });
}
