#pragma once

#include "adapters/bulk_file/task_adapter.h"

// Access devices with Y.1731 measurements.
namespace y1731ext {

extern const bulk_file::Family kFamily;

using StDevTaskKey = bulk_file::stDevInfoKey; // of any period; main and sub type of the resources
using CY1731ExtBulkTaskMibTable = bulk_file::TaskMibTable;
using CY1731ExtAccessFtpMibTable = bulk_file::FtpMibTable;
using CY1731ExtBulkInfo = bulk_file::CDevInfoMgmt;

StDevTaskKey keyOf(u32 devId, const _stPMCollectionInfo&);

struct CY1731ExtBulkDeviceTaskAdapter : bulk_file::NormalTaskAdapter {
    using NormalTaskAdapter::NormalTaskAdapter;
    StDevTaskKey keyOf(const stCollectionTask&) const override;
};

} // namespace y1731ext
