#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "messages/pms_server_collector.h"
#include "zarvo_taskmgr/task.h"

struct StCustPeriodChange {
    u32 iOldPeriodValue = 0, iNewPeriodValue = 0, iPeriodId = 0;
};

// Changes active collections: their templates, plans, periods, names and upload settings.
class ZARVO_API CModifyBulkTaskStrategy {
public:
    using Request = qPMSServerCollector::QAsnModifyCollectionReq;
    using Answer = qcommon::QAsnErrInfoReturn;
    using TaskList = std::list<CollectTaskPtr>;

    u32 processModifyRequest(const Request&, u32 operation, Answer&);
    void modifyResource(const ZarvoCmdMSG&); // new names, in qPMSResChange::QAsnResAttrChangeRpt

    // Tasks that could not be changed are added to `failed`.
    // Always returns 0.
    u32 modifyOnDevice(const CollectTaskSet&, TaskList& failed, EnTaskChange, const TaskChangeArgument&);
    u32 modifyFTPParam(const CollectTaskPtr&, const _StxFtpConfigInfo&);

    // Updates tasks to match their templates. 0x39000A39: some failed, 0x39000003: all failed.
    u32 modifyTemplate(const CollectTaskSet&, TaskList& failed);
    // Sends the change of a task's indicators to its device. False: this failed.
    bool addDeleteIndicators(const StIndicatorChange&, const IndicatorList& now, const CollectTaskPtr&,
                             TaskList& failed);

    // Replaces the records of stored collections of a device: in the store, on the device, and in their table by
    // calling `store`. If one of these steps rejects a collection, it is restored and reported.
    using Store = std::function<u32(const CollectionList& changed, CollectionList& notStored)>;
    CollectionErrorSet changeRecords(CollectionList, const CCollectTaskInfo::Change&, const Store&);

    static std::list<StCustPeriodChange> getAsnCustPeriodObjFromReq(const qPMSServerCollector::AsnSetPmsPeriodList&);
    u32 modifyPeriodOnDevice(const std::list<StCustPeriodChange>&); // 0x39000BA9: another change is running

private:
    u32 modifyCollectionTemplate(const Request&, Answer&);
    u32 changeTemplateOfCollections(const Request&, Answer&);
    void followTemplate(CollectTaskPtr, TaskList& failed);
    u32 modifyMonitorPlan(const Request&, u32 operation, Answer&);
    u32 modifyPeriodOfDevice(const StCustPeriodChange&, CollectionList);
    void modifyDefaultTaskOnDevice(u32 periodId, u32 newPeriod, const CollectionList&);
    // Deletes their tasks on the devices, changes them, and creates them again. Returns what the devices then reject;
    // these collections are changed anyway. Collections that can't be changed are added to `notPlaced` and restored.
    CollectionErrorSet remakeOnDevice(const CollectionList&, const CCollectTaskInfo::Change&,
                                      CollectionList& notPlaced);
};
