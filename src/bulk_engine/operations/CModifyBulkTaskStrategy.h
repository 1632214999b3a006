#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "messages/pms_server_collector.h"
#include "zarvo_taskmgr/task.h"

struct StCustPeriodChange {
    u32 iOldPeriodValue = 0, iNewPeriodValue = 0, iPeriodId = 0;
};

// Changes collections that are in effect: their templates, plans, periods, names and upload settings.
class ZARVO_API CModifyBulkTaskStrategy {
public:
    using Request = qPMSServerCollector::QAsnModifyCollectionReq;
    using Answer = qcommon::QAsnErrInfoReturn;
    using TaskList = std::list<CollectTaskPtr>;

    u32 processModifyRequest(const Request&, u32 operation, Answer&);
    void modifyResource(const ZarvoCmdMSG&); // other names: qPMSResChange::QAsnResAttrChangeRpt

    // Tasks that could not be changed are added to `failed`.
    u32 modifyOnDevice(const CollectTaskSet&, TaskList& failed, EnTaskChange, const TaskChangeArgument&); // 0
    u32 modifyFTPParam(const CollectTaskPtr&, const _StxFtpConfigInfo&);

    // Brings tasks in line with their templates. 0x39000A39: some could not be, 0x39000003: none.
    u32 modifyTemplate(const CollectTaskSet&, TaskList& failed);
    // A task's indicators have changed: the difference goes to its device. False: there it failed.
    bool addDeleteIndicators(const StIndicatorChange&, const IndicatorList& now, const CollectTaskPtr&,
                             TaskList& failed);

    // Stored collections get changed records: in the store, on their devices and by `store` in their table. What one of
    // these refuses is as it was, and is told.
    using Store = std::function<u32(const CollectionList& changed, CollectionList& notStored)>;
    CollectionErrorSet changeRecords(CollectionList, const CCollectTaskInfo::Change&, const Store&);

    static std::list<StCustPeriodChange> getAsnCustPeriodObjFromReq(const qPMSServerCollector::AsnSetPmsPeriodList&);
    u32 modifyPeriodOnDevice(const std::list<StCustPeriodChange>&); // 0x39000BA9: another change is running

private:
    u32 modifyCollectionTemplate(const Request&, Answer&);
    u32 changeTemplateOfCollections(const Request&, Answer&);
    void followTemplate(CollectTaskPtr, TaskList& failed);
    u32 modifyMonitorPlan(const Request&, u32 operation, Answer&);
    void modifyDefaultTaskOnDevice(u32 periodId, u32 newPeriod, const CollectionList&);
    // Their tasks are deleted on the devices, changed, and made there again. Gives what the devices then refuse, which
    // is changed all the same. What cannot be changed is added to `notPlaced`, and goes back as it was.
    CollectionErrorSet remakeOnDevice(const CollectionList&, const CCollectTaskInfo::Change&,
                                      CollectionList& notPlaced);
};
