#pragma once

#include "common/collection_records.h"
#include "pm_common/sla_paths.h"

#include <deque>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

// Sets up test paths on several devices at once. Serves one request: open, then wait for the result of each collection.
class CSnmpSlaProcessor {
public:
    explicit CSnmpSlaProcessor(std::size_t workers) : m_workers(workers) {}
    ~CSnmpSlaProcessor(); // drops what has not begun

    using Results = std::map<CollectionPtr, u32>;
    void open(const CollectionList&);
    Results wait();

    struct Parameters {
        PathParams list;
        bool isDestination = false;
        u32 code = rc::Ok; // a value that cannot be decrypted does not go to the device
    };
    static Parameters fillSlaParam(const _stPMCollectionInfo&);

private:
    void svc();
    static u32 activate(const _stPMCollectionInfo&, const StDeviceInfo&);

    const std::size_t m_workers;
    std::mutex m_lock;                  // the queue and the results
    std::deque<CollectionList> m_queue; // a device each: one that is slow holds one worker
    Results m_results;
    std::vector<std::thread> m_threads;
};

// The attributes of a test as the path functions take them. 0x39000A10: there are none.
u32 getPathParamList(const _stPMCollectionResource&, PathParams&);
