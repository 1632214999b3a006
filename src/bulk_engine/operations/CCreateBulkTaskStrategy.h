#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"

// Activates collections: in the store, on their devices and in their table. Also keeps the upload settings of devices
// in line with those of the server.
class ZARVO_API CCreateBulkTaskStrategy {
public:
    // Active collections stay in the list, the others are moved to `failed`. isPersistent: they already exist on the
    // devices and in the table. In this case, any failure is returned.
    u32 createInstance(CollectionList&, CollectionList& failed, _StColOperResponse&, bool isPersistent);
    u32 createRTPInstance(const CollectionList&, CollectionList& failed, _StColOperResponse&); // always returns 0
    u32 insertCollectionToDB(const CollectionList&, CollectionList& failed);

    // Sets up collections from the store on their devices. If a device rejects some, they stay in the store; the
    // response and `refused` report them.
    u32 applyOnDevices(const CollectionList&, CollectionList& refused, _StColOperResponse&);

    u32 handleUpdateXFtpParam(const std::list<u32>& devIds);   // returns the last failure of a look-up
    void updateXFtpParam(u32 devId, const _StxFtpConfigInfo&); // if the device has different settings
};
