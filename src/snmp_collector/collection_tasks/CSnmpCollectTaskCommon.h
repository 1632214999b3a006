#pragma once

#include "common/result_codes.h"
#include "messages/qcommon.h"
#include "snmp_collector/collect_task.h"

#include <future>
#include <memory>

// Messages to the schedule: collect tasks, and what to do with them.

using CollectTaskListPtr = std::shared_ptr<CollectTaskList>;

// Creates tasks that only identify their collections. Each has its own record.
CollectTaskListPtr makeCollectTaskList(const CollectionList&, EnCollectTaskOper);

// True: the schedule has received the list, or will receive it. False: it never will.
bool sendCollectTaskList(CollectTaskListPtr);
// The same; the future is ready when the schedule has processed the list. If it is not valid, this never happens.
std::shared_future<void> handOverCollectTaskList(CollectTaskListPtr);
// For commands. Returns when the schedule has processed the list, so that the next command finds the registry up to
// date.
bool applyCollectTaskList(CollectTaskListPtr);

// Deletes rows of collections that no longer exist. If a collection was created again in the meantime, its row is kept.
using RowDeletion = Result (*)(const CollectionList&, CollectionList& failed);
Result deleteAbandonedRows(CollectionList, RowDeletion);
void deleteAbandonedRowsLater(const CollectionList&, RowDeletion); // for when the database is unavailable

// An entry of a response: group, period and type, the resource, and the code.
void fillAsnErrInfo(qcommon::QAsnErrInfoReturn&, const structCollectionIndex&, u32 code);
