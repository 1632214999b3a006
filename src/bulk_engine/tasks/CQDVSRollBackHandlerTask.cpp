#include "bulk_engine/tasks/CQDVSRollBackHandlerTask.h"

#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "collect_core/collections/collector_commands.h"

void CQDVSRollBackHandlerTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    rollBackCollections(*this, *message, kBulkCollectorProcess, [](const CollectionList& collections) {
        CollectionList left = collections, failed;
        _StColOperResponse response;
        return COperationHandlerTask::createCollection(left, failed, response, true);
    });
}
