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

class CDLMDeviceNormalTaskAdapter : public bulk_file::NormalTaskAdapter {
public:
    explicit CDLMDeviceNormalTaskAdapter(CDLMDevInfoMgmt&);

protected:
    // A refused row may stand on the device already, from an attempt that was not finished: it is replaced.
    u32 CreateTaskOnDevice(bulk_file::TaskMibTable&, bulk_file::StDeviceTask&) override;
};

} // namespace dlm
