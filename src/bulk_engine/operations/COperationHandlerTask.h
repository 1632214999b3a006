#pragma once

#include "bulk_engine/operations/CCommonUtility.h"
#include "dbgate/dbgate.h"
#include "pm_common/command_handlers.h"

enum class EnDeletion {
    Requested,  // if the device refuses to delete a collection, it is kept
    DeviceGone, // deletes everything, whatever the device answers, including collections that could not be loaded
    DeviceMoved // keeps the rows, because they belong to another collector now
};

// Handles the PM server's commands for bulk collections, their templates and schedules. Other tasks use the static
// functions.
class ZARVO_API COperationHandlerTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    static std::span<const CommandHandler<COperationHandlerTask>> commands();
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;

    // Whether the stored collections are loaded. Before that, commands are rejected, or wait if they are only
    // sent once.
    static void setInitStatus(bool initialised);
    static bool getInitStatus();

    // isPersistent: the collections already exist on the devices and in the table.
    static u32 createCollection(const CollectionList&, CollectionErrorSet&, bool isPersistent);
    // Deletes from the devices, the store and the table. The result is 0 if all were deleted, and 2 if some were not.
    // If none was, it is the last code.
    static u32 deleteMonitoringCollection(const CollectionList&, CollectionErrorSet&,
                                          EnDeletion = EnDeletion::Requested);
    // Deletes everything of devices that were deleted or belong to another collector. Waits while the database is
    // unavailable.
    static void deleteCollectionsOf(const std::list<u32>& neIds);

private:
    // commands that change collections
    void handleCreateCollectionReq(const ZarvoCmdMSG&);
    void handleModifyCollectionReq(const ZarvoCmdMSG&);
    void handleUpdateCollStatusReq(const ZarvoCmdMSG&);
    void handleDeleteCollectionReq(const ZarvoCmdMSG&);
    void handleDeleteCollectionReqForExport(const ZarvoCmdMSG&);
    static u32 deleteMonitoringCollectionForExport(const CollectionList&, CollectionErrorSet&);
    static u32 createOnDevices(CollectionList, CollectionErrorSet&);
    // If stored collections are created again with another template, or instead of those of the remote PM system, they
    // are changed. Returns those that can't.
    static CollectionErrorSet changeExisting(const CollectionList& wanted);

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

// While the stored collections are being loaded, or while the database is unavailable, answers the command and returns
// true. Otherwise the command could wait for one that an outage has interrupted, and so until the outage is over.
template <class Response> bool COperationHandlerTask::refuseForNow(const ZarvoCmdMSG& message) {
    Response response;
    if (!getInitStatus()) {
        LogProcess::Warn("Initialization of Qx Collector is in progress, please try again");
        response.response.result = u32{rc::NotInitialised};
    } else if (dao::IsAway()) {
        LogProcess::Warn("The database is unavailable, please try again");
        response.response.result = u32{rc::NoConnection};
    } else {
        return false;
    }
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
    return true;
}
