#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"

// Puts collections into effect: in the store, on their devices and in their table. Keeps the upload settings of their
// devices like those of the server, too.
class ZARVO_API CCreateBulkTaskStrategy {
public:
    // What is in effect stays in the list, the rest moves to `failed`. isPersistent: on devices and in the table
    // already; then any failure is the result.
    u32 createInstance(CollectionList&, CollectionList& failed, _StColOperResponse&, bool isPersistent);
    u32 createRTPInstance(const CollectionList&, CollectionList& failed, _StColOperResponse&); // 0
    u32 insertCollectionToDB(const CollectionList&, CollectionList& failed);

    // Sets up what is in the store. Whatever a device refuses stays there; the response and `refused` tell.
    u32 applyOnDevices(const CollectionList&, CollectionList& refused, _StColOperResponse&);
    u32 applyArrivals(const CollectionList&); // nobody tells it again: after an outage it starts anew

    u32 handleUpdateXFtpParam(const std::list<u32>& devIds);   // the last failure of a look-up
    void updateXFtpParam(u32 devId, const _StxFtpConfigInfo&); // where the device has others
};
