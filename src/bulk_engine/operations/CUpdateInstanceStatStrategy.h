#pragma once

#include "bulk_engine/operations/CCommonUtility.h"

// Starts and suspends collections: on their devices, in the table and in the store.
class ZARVO_API CUpdateInstanceStatStrategy {
public:
    // Task status 4 starts collections, 3 suspends them, any other deactivates them.
    u32 updateInstanceStatus(const CollectionList&, CollectionErrorSet&, u32 taskStatus);
    u32 updateDBForstatusChange(const CollectionList&, EnCollectionStatus, CollectionList& failed);
    // Creating tasks starts them on the devices, even for suspended collections. This suspends them again.
    void suspendAgain(const CollectionList& collections) { tellAgain(collections, false); }

private:
    u32 changeOnDevice(CollectionList, EnCollectionStatus, CollectionErrorSet&);
    void tellAgain(const CollectionList&, bool active); // only those that have this status in the store
    void updateStatusOnDevices(const CollectionList&, bool active, CollectionErrorSet&);
};
