#include "snmp_collector/collection_tasks/CSnmpCollectTaskCommon.h"

#include "collect_core/collections/collection_claim.h"
#include "collect_core/collections/follow_ups.h"
#include "collect_core/collections/retry_while_away.h"
#include "messages/commands.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"

CollectTaskListPtr makeCollectTaskList(const CollectionList& collections, EnCollectTaskOper operation) {
    auto list = std::make_shared<CollectTaskList>();
    for (const CollectionPtr& collection : collections) {
        auto task = std::make_shared<StCollectTask>();
        task->pStPMCollection = std::make_shared<CSharedRecord<_stPMCollectionInfo>>(*collection);
        list->push_back({operation, std::move(task)});
    }
    return list;
}

bool sendCollectTaskList(CollectTaskListPtr list) {
    const bool removes = !list->empty() && list->front().enOperateType == EnCollectTaskOper::Delete;
    return sendInternalObject(std::move(list), kCollectionSchedule, removes ? cmd::RemoveTasks : cmd::ChangeTasks,
                              kScheduleTaskMgr);
}

std::shared_future<void> handOverCollectTaskList(CollectTaskListPtr list) {
    const auto dealtWith = std::make_shared<std::promise<void>>();
    CollectTaskList* const tasks = list.get();
    if (!sendCollectTaskList({tasks, [=, list = std::move(list)](CollectTaskList*) { dealtWith->set_value(); }}))
        return {};
    return dealtWith->get_future().share();
}

bool applyCollectTaskList(CollectTaskListPtr list) {
    const std::shared_future<void> end = handOverCollectTaskList(std::move(list));
    if (!end.valid()) return false;
    using namespace std::chrono_literals;
    for (int i = 0; i < 100 && !ZarvoIsExit(); ++i) // if the schedule is very busy, it processes the list later
        if (end.wait_for(100ms) == std::future_status::ready) break;
    return true;
}

Result deleteAbandonedRows(CollectionList rows, RowDeletion deletion) {
    const CollectionClaim claim(rows);
    rows.remove_if([](const CollectionPtr& one) {
        return CMonitoringCollTaskMgr::getInstance().isRegistered(one->oCollectionIndex,
                                                                  one->oCollectionIndex.enColType);
    });
    CollectionList failed;
    return rows.empty() ? Result(rc::Ok) : deletion(rows, failed);
}

void deleteAbandonedRowsLater(const CollectionList& rows, RowDeletion deletion) {
    FollowUps::inDatabase().add([=] { retryWhileDatabaseIsAway([&] { return deleteAbandonedRows(rows, deletion); }); },
                                // On another thread, because the caller may have claimed the collections.
                                std::chrono::seconds(0));
}

void fillAsnErrInfo(qcommon::QAsnErrInfoReturn& response, const structCollectionIndex& collection, u32 code) {
    auto& entry = response.errList.getOrCreate().Append();
    entry.objID = {{collection.ulIndiGroupID, collection.ulGranularity, static_cast<int>(collection.enColType)}};
    entry.objName = AsnOcts(collection.strResID);
    entry.errCode = code;
    entry.strOperDesc = AsnOcts("  ");
}
