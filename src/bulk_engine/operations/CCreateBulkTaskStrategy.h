#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"

// Activates collections: in the store, on their devices and in their table. Also keeps the upload settings of devices
// in line with those of the server.
class ZARVO_API CCreateBulkTaskStrategy {
public:
    // isPersistent: the collections already exist on the devices and in the table. In this case, any failure is
    // returned, otherwise only if no collection is active.
    u32 createInstance(const CollectionList&, CollectionErrorSet&, bool isPersistent);
    u32 createRTPInstance(const CollectionList&, CollectionErrorSet&); // always returns 0
    u32 insertCollectionToDB(const CollectionList&, CollectionErrorSet&);

    // Sets up collections from the store on their devices. If a device rejects some, they stay in the store.
    u32 applyOnDevices(const CollectionList&, CollectionErrorSet&);
    // Deletes tasks on their device. Then sets up their collections and the others, except those that no longer exist
    // here or for the remote PM system.
    static void replaceOnDevice(const CollectTaskSet&, CollectionList others);

    u32 handleUpdateXFtpParam(const std::list<u32>& devIds);   // returns the last failure of a look-up
    void updateXFtpParam(u32 devId, const _StxFtpConfigInfo&); // if the device has different settings
};
