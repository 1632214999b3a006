/*
 * Declares the task for changes to active collections. The public overrides each take one kind of
 * request, and modifySNMPCollection divides its kind further among the private handlers.
 */
#pragma once

#include "common/result_codes.h"
#include "snmp_collector/collect_task.h"
#include "snmp_collector/collection_tasks/CSnmpCollectionTaskOperBase.h"

// Changes active collections: templates, plans, resource attributes, test parameters and status.
class CSnmpModifyCollectionTask : public CSnmpCollectionTaskOperBase {
public:
    using CSnmpCollectionTaskOperBase::CSnmpCollectionTaskOperBase;

    u32 modifySNMPCollection(const ModifyReq&, int operation, ModifyRsp&) override;
    u32 updateSNMPCollection(const UpdateReq&, UpdateRsp&) override;
    u32 updateSNMPCollectionForDeviceUpgrade(const UpdateReq&, UpdateRsp&, bool begins) override;
    u32 updateActiveTrendStatusSet(const TrendReq&, TrendRsp&) override;

private:
    using Answer = qcommon::QAsnErrInfoReturn;
    // The handlers are static and have no task object to work on: their input is the request, and
    // the outcome leaves through Answer and the returned code.
    static Result modifyCollectionTemplate(const ModifyReq&, Answer&);
    static Result modifyTemplateID(const ModifyReq&, Answer&);
    static Result modifyMonitorPlan(const ModifyReq&, int operation, EnCollectTaskOper, Answer&);
    static Result modifyResourceInfo(const ModifyReq&, Answer&);
    static Result modifySLAParameter(const ModifyReq&, Answer&);
};
