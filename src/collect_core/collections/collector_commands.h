#pragma once

#include "common/collection_records.h"
#include "zarvo_sdk/export.h"

#include <functional>

class ZarvoCmdMSG;
class ZarvoTask;
namespace qPMSResChange {
struct QAsnMibIndexChangedRpt;
}

// Commands that all collectors handle in the same way.

ZARVO_API std::list<StResMibIndex> mibIndexesOf(const qPMSResChange::QAsnMibIndexChangedRpt&);

// NEs move to another collector or come from one. This is the complete ZarvoTaskCmdRecv of a task: the process's own
// task gets their ids, and the sender an immediate answer.
using MigratedNEs = std::list<u32>;
ZARVO_API void handOverNEs(ZarvoTask&, const ZarvoCmdMSG&);
// Gets the collections that are run here. Waits while the database is unavailable, because NEs are handed over only
// once.
ZARVO_API u32 getCollectionsOf(const MigratedNEs&, u16 process, CollectionList&);

// The remote PM system QDVS hands back the collections of some NEs. This is the complete ZarvoTaskCmdRecv of a task,
// which calls `rollBack` with the NEs.
ZARVO_API void rollBackCollections(ZarvoTask&, const ZarvoCmdMSG&,
                                   const std::function<void(const std::list<u32>& neIds)>& rollBack);
// Takes the collections of these NEs over: `collect` starts collecting them here. `process` is the collector's id.
ZARVO_API void rollBack(const std::list<u32>& neIds, u16 process, u32 (*collect)(const CollectionList&));
