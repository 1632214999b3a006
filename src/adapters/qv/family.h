#pragma once

#include "adapters/bulk_file/nb_file_formats.h"
#include "adapters/bulk_file/task_adapter.h"

// The access devices of the operator QV.
namespace qv {

extern const bulk_file::Family kFamily;

int getBulkPollingPeriod(int minutes); // in the devices' numbering

using CLoadBulkStaticInfo = bulk_file::GroupFormats;
using CQVTaskMibTable = bulk_file::TaskMibTable;
using CQVDBInterface = bulk_file::BulkTaskTable;
using CQVDevInfoMgmt = bulk_file::CDevInfoMgmt;
using CQVDeviceNormalTaskAdapter = bulk_file::NormalTaskAdapter;
using CQVAdapterInterface = bulk_file::AdapterInterface;

} // namespace qv
