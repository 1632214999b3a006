#pragma once

#include "snmp_collector/collection_tasks/CSnmpCollectionTaskOperBase.h"

// Changes collections that are in service: templates, plans, resource attributes, test parameters and their status.
class CSnmpModifyCollectionTask : public CSnmpCollectionTaskOperBase {
public:
    using CSnmpCollectionTaskOperBase::CSnmpCollectionTaskOperBase;

    u32 modifySNMPCollection(const ModifyReq&, int operation, Answer&) override;
    u32 updateSNMPCollection(const UpdateReq&, Answer&) override;
    u32 updateSNMPCollectionForDeviceUpgrade(const UpdateReq&, Answer&, u32 command) override;
    u32 updateActiveTrendStatusSet(const TrendReq&) override;

private:
    static u32 modifyCollectionTemplate(const ModifyReq&, Answer&);
    static u32 modifyTemplateID(const ModifyReq&, Answer&);
    static u32 modifyMonitorPlan(const ModifyReq&, int operation, Answer&);
    static u32 modifyResourceInfo(const ModifyReq&, Answer&);
    static u32 modifySLAParameter(const ModifyReq&, Answer&);
};
