#pragma once

#include "bulk_engine/operations/CCommonUtility.h"
#include "dbgate/dbgate.h"
#include "pm_common/command_handlers.h"

#include <functional>

enum class EnDeletion {
    Requested,  // what its device refuses to delete stays
    DeviceGone, // nothing stays, whatever the device answers, also of what could not be loaded
    DeviceMoved // only the rows: they are another collector's now
};

// The PM server's commands for bulk collections, their templates and schedules. Other tasks call the static operations.
class ZARVO_API COperationHandlerTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    static std::span<const CommandHandler<COperationHandlerTask>> commands();
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

    // The stored collections are here. Before, commands are refused, or wait when nobody would repeat them.
    static void setInitStatus(bool initialised);
    static bool getInitStatus();
    static bool postpone(const ZarvoCmdMSG&); // as FirstLoad has them
    static bool postpone(const std::function<void()>& again);

    // What is in effect stays in the list, the rest moves to `failed`. isPersistent: on devices and in the table
    // already.
    static u32 createCollection(CollectionList&, CollectionList& failed, _StColOperResponse&, bool isPersistent);
    // From the devices, the store and the table.
    static _StColOperResponse deleteMonitoringCollection(const CollectionList&, EnDeletion = EnDeletion::Requested);
    // All that devices have which are gone, or another collector's. Waits while the database is away.
    static void deleteCollectionsOf(const std::list<u32>& neIds);

private:
    // commands that change collections
    void handleCreateCollectionReq(const ZarvoCmdMSG&);
    void handleModifyCollectionReq(const ZarvoCmdMSG&);
    void handleUpdateCollStatusReq(const ZarvoCmdMSG&);
    void handleDeleteCollectionReq(const ZarvoCmdMSG&);
    void handleDeleteCollectionReqForExport(const ZarvoCmdMSG&);
    static _StColOperResponse deleteMonitoringCollectionForExport(const CollectionList&);
    static void takeBackExported(const CollectionList& wanted); // these are to be created here again
    // Stored collections that are created with another template take it. Those that can't move to `failed`.
    static void takeNewTemplates(CollectionList& wanted, CollectionList& failed, _StColOperResponse&);

    void getCollectionInfoBulk(const ZarvoCmdMSG&);
    void getCollectionInfoTransmission(const ZarvoCmdMSG&);

    // templates and schedules
    void deleteSchedulePolicy(const ZarvoCmdMSG&);
    void deleteTemplate(const ZarvoCmdMSG&);
    void updateSchedulePolicy(const ZarvoCmdMSG&);
    void updateMonitorTemplate(const ZarvoCmdMSG&);
    void setCustomPeriod(const ZarvoCmdMSG&);

    template <class Response> bool refuseForNow(const ZarvoCmdMSG&);
};

// While the stored collections are being loaded, or the database is away: answers the command, and is true. It may name
// the collections of one that the outage has interrupted, and would wait for the end of both.
template <class Response> bool COperationHandlerTask::refuseForNow(const ZarvoCmdMSG& message) {
    Response response;
    if (!getInitStatus()) {
        LogProcess::Warn("Initialization of Qx Collector is in progress, please try again");
        response.response.result = u32{rc::NotInitialised};
    } else if (dao::IsAway()) {
        LogProcess::Warn("The database is away, please try again");
        response.response.result = u32{rc::NoConnection};
    } else {
        return false;
    }
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
    return true;
}
