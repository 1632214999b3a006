#pragma once

#include "messages/pms_server_collector.h"
#include "messages/qpmsservercollector.h"
#include "messages/trendstatus.h"
#include "pm_common/messages.h"
#include "zarvo_taskmgr/task.h"

#include <set>

// Base class for commands of the PM server that change collections. It checks rights, decodes, dispatches and answers.
// Each task overrides the operations of its commands; the default implementations refuse. All of them return a result
// code and fill the answer.
class CSnmpCollectionTaskOperBase : public ZarvoGnlTask {
public:
    using CreateReq = qPMSServerCollector::QAsnCreateCollectionReq;
    using CreateRsp = qPMSServerCollector::QAsnCreateCollectionExRsp;
    using ModifyReq = qPMSServerCollector::QAsnModifyCollectionReq;
    using ModifyRsp = qPMSServerCollector::QAsnModifyCollectionRsp;
    using UpdateReq = qPMSServerCollector::QAsnUpdateCollectionStateReq;
    using UpdateRsp = qPMSServerCollector::QAsnUpdateCollectionStateRsp;
    using DeleteReq = qPMSServerCollector::QAsnDeleteCollectionReq;
    using DeleteRsp = qPMSServerCollector::QAsnDeleteCollectionRsp;
    using TrendReq = TrendStatus::AsnUpdateTrendStatusStateReq;
    using TrendRsp = TrendStatus::AsnUpdateTrendStatusStateRsp;

    CSnmpCollectionTaskOperBase(ZarvoTaskMgr*, const char* name);
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

    virtual u32 createSNMPCollection(const CreateReq&, CreateRsp&) { return refuse(); }
    virtual u32 createSNMPTestCollection(const CreateReq&, const StReceiverIdentity& /*client*/) { return refuse(); }
    virtual u32 modifySNMPCollection(const ModifyReq&, int /*operation*/, ModifyRsp&) { return refuse(); }
    virtual u32 updateActiveTrendStatusSet(const TrendReq&, TrendRsp&) { return refuse(); }
    virtual u32 deleteSNMPCollection(const DeleteReq&, DeleteRsp&) { return refuse(); }
    virtual u32 updateSNMPCollection(const UpdateReq&, UpdateRsp&) { return refuse(); }
    virtual u32 updateSNMPCollectionForDeviceUpgrade(const UpdateReq&, UpdateRsp&, bool /*begins*/) { return refuse(); }
    virtual u32 deleteSNMPCollectionForDeviceUpgrade(const DeleteReq&, DeleteRsp&) { return refuse(); }
    virtual u32 deleteSNMPCollectionForExport(const DeleteReq&, DeleteRsp&) { return refuse(); }

protected:
    std::set<u32> lstHostCollectIndiGroup; // also collected here if the remote PM system collects them

private:
    static u32 refuse();
};
