#pragma once

#include "common/result_codes.h"
#include "messages/qcommon.h"
#include "snmp_collector/collect_task.h"

#include <future>
#include <memory>

// What the schedule is told: collect tasks, and what to do with them.

using CollectTaskListPtr = std::shared_ptr<CollectTaskList>;

// Tasks that only name their collections: each has a record of its own.
CollectTaskListPtr makeCollectTaskList(const CollectionList&, EnCollectTaskOper);

// True: the schedule has the list or will have it. False: it never will.
bool sendCollectTaskList(CollectTaskListPtr);
// The same, ready when the schedule has dealt with the list; not valid: it never will.
std::shared_future<void> handOverCollectTaskList(CollectTaskListPtr);
// For new collections and those that go. Returns when the schedule has dealt with them: the next command finds the
// registry as it is then.
bool applyCollectTaskList(CollectTaskListPtr);

// Rows of collections that nobody has any more. A collection that has come back meanwhile keeps its row.
using RowDeletion = Result (*)(const CollectionList&, CollectionList& failed);
Result deleteAbandonedRows(CollectionList, RowDeletion);
void deleteAbandonedRowsLater(const CollectionList&, RowDeletion); // the database is away

// One entry of a response: group, period and type, the resource, and the code.
void fillAsnErrInfo(qcommon::QAsnErrInfoReturn&, const structCollectionIndex&, u32 code);
