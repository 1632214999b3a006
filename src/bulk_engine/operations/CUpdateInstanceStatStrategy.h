#pragma once

#include "bulk_engine/operations/CCommonUtility.h"

// Starts and suspends collections: on their devices, in the table and in the store.
class ZARVO_API CUpdateInstanceStatStrategy {
public:
    // Task status 4 starts, 3 suspends, any other makes inactive. The list keeps those that have the new status.
    u32 updateInstanceStatus(CollectionList&, CCommonUtility::FailureMap&, u32 taskStatus);
    u32 updateDBForstatusChange(const CollectionList&, EnCollectionStatus, CollectionList& failed);
    // Setting tasks up starts them on the devices, also for those collections that are suspended.
    void suspendAgain(const CollectionList& collections) { tellAgain(collections, false); }

private:
    void tellAgain(const CollectionList&, bool active); // those that are so in the store
    void updateStatusOnDevices(const CollectionList&, bool active, CollectionErrorSet&);
};
