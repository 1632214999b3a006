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

// Collections that ran for the remote PM system, as they are collected from now on; and their rows.
ZARVO_API CollectionPtr localised(const CollectionPtr&);
ZARVO_API void localiseRows(const std::list<u32>& neIds); // failures are logged
