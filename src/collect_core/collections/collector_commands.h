#pragma once

#include "common/collection_records.h"
#include "zarvo_sdk/export.h"

class ZarvoCmdMSG;
class ZarvoTask;
namespace qPMSResChange {
struct QAsnMibIndexChangedRpt;
}

// What all collectors do with the same command.

ZARVO_API std::list<StResMibIndex> mibIndexesOf(const qPMSResChange::QAsnMibIndexChangedRpt&);

// NEs get another collector, or come from one: the process's own task gets their ids, and the asker an answer at once.
using MigratedNEs = std::list<u32>;
ZARVO_API void handOverNEs(ZarvoTask&, const ZarvoCmdMSG& request, u32 internalCommand, u16 taskMgr);
// What is collected here. Waits while the database is away, for the NEs are handed over only once.
ZARVO_API u32 getCollectionsOf(const MigratedNEs&, u16 process, CollectionList&);

// Collections of some NEs come back from the remote PM system QDVS: `collect` has them collected here from now on. The
// whole of a task's ZarvoTaskCmdRecv; `process` is the collector's.
ZARVO_API void rollBackCollections(ZarvoTask&, const ZarvoCmdMSG&, u16 process, u32 (*collect)(const CollectionList&));
