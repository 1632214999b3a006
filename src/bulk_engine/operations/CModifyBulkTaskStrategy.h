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

    u32 processModifyRequest(const Request&, u32 operation, Answer&);
    void modifyResource(const ZarvoCmdMSG&); // new names, in qPMSResChange::QAsnResAttrChangeRpt

    // Always returns 0. If a task can't be changed, there is an error for each of its collections.
    u32 modifyOnDevice(const CollectTaskSet&, CollectionErrorSet&, EnTaskChange, const TaskChangeArgument&);
    u32 modifyFTPParam(const CollectTaskPtr&, const _StxFtpConfigInfo&);

    // Updates tasks to match their templates. rc::PartlyFailed: some failed, rc::Failed: all failed.
    u32 modifyTemplate(const CollectTaskSet&, CollectionErrorSet&);
    // Sends the change of a task's indicators to its device. False: this failed.
    bool addDeleteIndicators(const StIndicatorChange&, const IndicatorList& now, const CollectTaskPtr&,
                             CollectionErrorSet&);

    // Changes stored collections of a device that need other tasks for this: on the device, in the store, and in their
    // table by calling `store`. If one of these steps rejects a collection, it is restored and reported. With
    // EnRefusal::Ignored, collections are also changed if the device rejects them. If it doesn't respond, it gets the
    // change when it is due.
    using Store = std::function<u32(const CollectionList& changed, CollectionList& notStored)>;
    enum class EnRefusal { Restores, Ignored };
    CollectionErrorSet changeRecords(const CollectionList&, const CCollectTaskInfo::Change&, const Store&,
                                     EnRefusal = EnRefusal::Restores);

    static std::list<StCustPeriodChange> getAsnCustPeriodObjFromReq(const qPMSServerCollector::AsnSetPmsPeriodList&);
    u32 modifyPeriodOnDevice(const std::list<StCustPeriodChange>&); // rc::ChangeRunning: another change is running
    void modifyDefaultTaskOnDevice(u32 periodId, u32 newPeriod, const CollectionList&);

private:
    u32 modifyCollectionTemplate(const Request&, Answer&);
    u32 changeTemplateOfCollections(const Request&, Answer&);
    void followTemplate(CollectTaskPtr, CollectionErrorSet&);
    u32 modifyMonitorPlan(const Request&, u32 operation, Answer&);
    u32 modifyPeriodOfDevice(const StCustPeriodChange&, const CollectionList&, CollectionErrorSet&);
};
