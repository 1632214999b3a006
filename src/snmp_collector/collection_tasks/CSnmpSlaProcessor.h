#pragma once

#include "common/collection_records.h"
#include "pm_common/sla_paths.h"

#include <deque>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

// Creates test paths on several devices at once. Used for one request: call open, then wait for the result of each
// collection.
class CSnmpSlaProcessor {
public:
    explicit CSnmpSlaProcessor(std::size_t workers) : m_workers(workers) {}
    ~CSnmpSlaProcessor(); // discards what has not started

    using Results = std::map<CollectionPtr, u32>;
    void open(const CollectionList&);
    Results wait();

    struct Parameters {
        PathParams list;
        bool isDestination = false;
        u32 code = rc::Ok; // if a value can't be decrypted, it isn't sent to the device
    };
    static Parameters fillSlaParam(const _stPMCollectionInfo&);

private:
    void svc();
    static u32 activate(const _stPMCollectionInfo&, const StDeviceInfo&);

    const std::size_t m_workers;
    std::mutex m_lock;                  // for the queue and the results
    std::deque<CollectionList> m_queue; // one entry for each device, so that a slow device only blocks one worker
    Results m_results;
    std::vector<std::thread> m_threads;
};

// Returns the attributes of a test in the form that path functions need. rc::NoExtAttributes: there are none.
u32 getPathParamList(const _stPMCollectionResource&, PathParams&);
