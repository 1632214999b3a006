#pragma once

#include "common/collection_records.h"
#include "pm_common/sla_paths.h"
#include "pm_common/threads.h"

#include <map>
#include <mutex>

// Creates test paths on several devices at once. Used for one request. An item contains the collections of a device, so
// that a slow device only blocks one thread.
class CSnmpSlaProcessor : private ItemPool<CollectionList> {
public:
    ~CSnmpSlaProcessor() override { wait(); }

    using Results = std::map<CollectionPtr, u32>;
    Results createPaths(const CollectionList&, int threads); // without those that were left when the process stopped

    struct Parameters {
        PathParams list;
        bool isDestination = false;
        u32 code = rc::Ok; // if a value can't be decrypted, it isn't sent to the device
    };
    static Parameters fillSlaParam(const _stPMCollectionInfo&);

private:
    void process(CollectionList&) override;
    static u32 createPath(const _stPMCollectionInfo&, const StDeviceInfo&);

    std::mutex m_lock;
    Results m_results;
};

// Returns the attributes of a test in the form that path functions need. rc::NoExtAttributes: there are none.
u32 getPathParamList(const _stPMCollectionResource&, PathParams&);
