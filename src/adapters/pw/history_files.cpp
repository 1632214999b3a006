/*
 * Creates the two thread pools for history files on first use and ends them when the library is
 * unloaded, with one lock for both.
 */
#include "adapters/pw/history_files.h"

#include "adapters/pw/settings.h"

namespace pw {

namespace {

struct Pools {
    std::mutex lock;
    std::unique_ptr<CPWGetHisFile> uploads;
    std::unique_ptr<CFtpDeviceLinker> fetches;
};

Pools& pools() {
    static auto& instance = *new Pools;
    return instance;
}

template <class Pool> Pool& started(std::unique_ptr<Pool> Pools::*which, int threads) {
    // Without the lock, two threads could each create a pool at the first use. The number of
    // threads only counts at creation, so a changed setting has no effect on a running pool.
    const std::lock_guard lock(pools().lock);
    std::unique_ptr<Pool>& pool = pools().*which;
    if (!pool) pool = std::make_unique<Pool>(threads);
    return *pool;
}

} // namespace

CPWGetHisFile& CPWGetHisFile::getInstance() { return started(&Pools::uploads, setting("Y1731_RQE_PROCESSOR_THREAD")); }

CFtpDeviceLinker& CFtpDeviceLinker::getInstance() { return started(&Pools::fetches, setting("MAX_FTP_CONN_COUNT")); }

void endHistoryFiles() {
    const std::lock_guard lock(pools().lock);
    // Destroying a pool stops its threads. References from getInstance are invalid afterwards.
    pools().uploads.reset();
    pools().fetches.reset();
}

} // namespace pw
