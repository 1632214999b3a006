#pragma once

#include "adapters/bulk_statistics/statistics_tables.h"
#include "adapters/ksl8/device_tasks.h"

namespace ksl8 {

// Has a device's newest statistics files brought to its folder among the uploads: by its NE manager, by the proxy
// collector, or by the device itself. Tasks without a file leave the list; the others stand as their files do.
Result getFilesFromDevice(CKSL8DevInfoMgmt&, std::vector<CollectTaskPtr>& tasks,
                          std::vector<bulk_statistics::StFile>& files);

} // namespace ksl8
