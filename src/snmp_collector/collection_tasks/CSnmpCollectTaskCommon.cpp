#include "snmp_collector/collection_tasks/CSnmpCollectTaskCommon.h"

#include "snmp_collector/SnmpCollAppMgr.h"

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
    constexpr u32 change = 35330, remove = 35331;
    const bool removes = !list->empty() && list->front().enOperateType == EnCollectTaskOper::Delete;
    return sendInternalObject(std::move(list), kCollectionSchedule, removes ? remove : change, kScheduleTaskMgr);
}

void fillAsnErrInfo(qcommon::QAsnErrInfoReturn& response, const structCollectionIndex& collection, u32 code) {
    auto& entry = response.errList.getOrCreate().Append();
    entry.objID = {{collection.ulIndiGroupID, collection.ulGranularity, static_cast<int>(collection.enColType)}};
    entry.objName = AsnOcts(collection.strResID);
    entry.errCode = code;
    entry.strOperDesc = AsnOcts("  ");
}
