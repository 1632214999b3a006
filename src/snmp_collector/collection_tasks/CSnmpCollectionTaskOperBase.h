#pragma once

#include "messages/pms_server_collector.h"
#include "messages/trendstatus.h"
#include "snmp_collector/collection_tasks/abnormal_collections.h"
#include "snmp_collector/collection_tasks/request_records.h"
#include "snmp_collector/collection_tasks/step_list.h"
#include "zarvo_taskmgr/task.h"

// A command of the PM server that changes collections: rights, decoding, dispatch and answer are the same for all. Each
// task overrides the operations of its commands; here they refuse. All return a result code and fill the answer.
class CSnmpCollectionTaskOperBase : public ZarvoGnlTask {
public:
    using CreateReq = qPMSServerCollector::QAsnCreateCollectionReq;
    using CreateRsp = qPMSServerCollector::QAsnCreateCollectionExRsp;
    using ModifyReq = qPMSServerCollector::QAsnModifyCollectionReq;
    using UpdateReq = qPMSServerCollector::QAsnUpdateCollectionStateReq;
    using DeleteReq = qPMSServerCollector::QAsnDeleteCollectionReq;
    using TrendReq = TrendStatus::AsnUpdateTrendStatusStateReq;
    using Answer = qcommon::QAsnErrInfoReturn;

    CSnmpCollectionTaskOperBase(ZarvoTaskMgr*, const char* name);
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

    virtual u32 createSNMPCollection(const CreateReq&, CreateRsp&) { return refuse(); }
    virtual u32 createSNMPTestCollection(const CreateReq&, const ZarvoCmdMSG& /*request*/) { return refuse(); }
    virtual u32 modifySNMPCollection(const ModifyReq&, int /*operation*/, Answer&) { return refuse(); }
    virtual u32 updateActiveTrendStatusSet(const TrendReq&) { return refuse(); }
    virtual u32 deleteSNMPCollection(const DeleteReq&, Answer&) { return refuse(); }
    virtual u32 updateSNMPCollection(const UpdateReq&, Answer&) { return refuse(); }
    virtual u32 updateSNMPCollectionForDeviceUpgrade(const UpdateReq&, Answer&, u32 /*command*/) { return refuse(); }
    virtual u32 deleteSNMPCollectionForDeviceUpgrade(const DeleteReq&, Answer&) { return refuse(); }
    virtual u32 deleteSNMPCollectionForExport(const DeleteReq&, Answer&) { return refuse(); }

protected:
    const GroupSet& hostCollectIndiGroups() const { return lstHostCollectIndiGroup; }

private:
    static u32 refuse();
    GroupSet lstHostCollectIndiGroup;
};

namespace EnUpgradeCommand {
enum : u32 { Start = 0x7F6A, Rollback = 0x7F67 };
}

// ---- what the tasks share

// Both ends of a test path are collections; the far one serves only to set the path up.
bool isDestination(const _stPMCollectionInfo&);
CollectionList getDestinationCollectionList(CollectionList&); // taken out
// The near ends, on other NEs, of far ends that failed; taken out and entered as not working.
CollectionList getSrcCollectionsForFailedDestCollections(CollectionList&, const CollectionList& failedDestinations);

enum class EnPeriodOnDevice { Set, Clear };
u32 SendMessagetoDWVDm(const _stPMCollectionInfo&, EnPeriodOnDevice); // waits for the NE's manager
