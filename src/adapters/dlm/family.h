#pragma once

#include "adapters/bulk_file/task_adapter.h"

// The DLM access devices.
namespace dlm {

extern const bulk_file::Family kFamily;

int getPeriodType(int minutes);                                                   // as the devices number them
std::string getBulkFileCollectStartTime(int minutes, const refl::CDateTime& now); // "12:00"

using CDLMTaskMibTable = bulk_file::TaskMibTable;
using CDLMFtpMibTable = bulk_file::FtpMibTable;
using CDLMDBInterface = bulk_file::BulkTaskTable;
using CDLMDevInfoMgmt = bulk_file::CDevInfoMgmt;
using CDLMAdapterInterface = bulk_file::AdapterInterface;

struct CDLMDeviceNormalTaskAdapter : bulk_file::NormalTaskAdapter {
    explicit CDLMDeviceNormalTaskAdapter(CDLMDevInfoMgmt& tasks) : NormalTaskAdapter(kFamily, tasks) {}
};

} // namespace dlm
