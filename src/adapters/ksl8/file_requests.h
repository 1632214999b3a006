#pragma once

#include "adapters/bulk_statistics/statistics_tables.h"
#include "adapters/ksl8/device_tasks.h"

namespace ksl8 {

// Requests a device's latest statistics files for its folder among the uploads, from its NE manager, the proxy
// collector or the device itself. Tasks without a file are removed from the list; the others are in the order of their
// files.
Result getFilesFromDevice(CKSL8DevInfoMgmt&, std::vector<CollectTaskPtr>& tasks,
                          std::vector<bulk_statistics::StFile>& files);

} // namespace ksl8
