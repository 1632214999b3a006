/*
 * Takes the collections of the NEs named in the message back, one device at a time, and creates
 * them again in this collector. The creation goes through a retry for the time that the database
 * is away.
 */
#include "bulk_engine/tasks/CQDVSRollBackHandlerTask.h"

#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "collect_core/collections/collector_commands.h"
#include "collect_core/collections/retry_while_away.h"

static u32 collect(const CollectionList& collections) {
    CollectionErrorSet ignored; // they are logged
    return retryWhileDatabaseIsAway(
        [&] { return COperationHandlerTask::createCollection(collections, ignored, true); });
}

void CQDVSRollBackHandlerTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    rollBackCollections(*this, *message, [](const std::list<u32>& neIds) {
        forEachDevice(neIds, [](u32 neId) { rollBack({neId}, kBulkCollectorProcess, collect); });
    });
}
