#pragma once

#include "snmp_collector/collect_task.h"
#include "snmp_collector/collection_tasks/CSnmpCollectionTaskOperBase.h"

// Changes collections that are in service: templates, plans, resource attributes, test parameters and their status.
class CSnmpModifyCollectionTask : public CSnmpCollectionTaskOperBase {
public:
    using CSnmpCollectionTaskOperBase::CSnmpCollectionTaskOperBase;

    u32 modifySNMPCollection(const ModifyReq&, int operation, ModifyRsp&) override;
    u32 updateSNMPCollection(const UpdateReq&, UpdateRsp&) override;
    u32 updateSNMPCollectionForDeviceUpgrade(const UpdateReq&, UpdateRsp&, bool begins) override;
    u32 updateActiveTrendStatusSet(const TrendReq&, TrendRsp&) override;

private:
    using Answer = qcommon::QAsnErrInfoReturn;
    static u32 modifyCollectionTemplate(const ModifyReq&, Answer&);
    static u32 modifyTemplateID(const ModifyReq&, Answer&);
    static u32 modifyMonitorPlan(const ModifyReq&, int operation, EnCollectTaskOper, Answer&);
    static u32 modifyResourceInfo(const ModifyReq&, Answer&);
    static u32 modifySLAParameter(const ModifyReq&, Answer&);
};
