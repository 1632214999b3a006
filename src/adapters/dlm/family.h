#pragma once

#include "adapters/bulk_file/task_adapter.h"

// The DLM access devices.
namespace dlm {

extern const bulk_file::Family kFamily;

namespace CDLMAdapterCommonFunctions {
int getPeriodType(int minutes);                                                   // in the devices' numbering
std::string getBulkFileCollectStartTime(int minutes, const refl::CDateTime& now); // "12:00"
} // namespace CDLMAdapterCommonFunctions

using CDLMTaskMibTable = bulk_file::TaskMibTable;
using CDLMFtpMibTable = bulk_file::FtpMibTable;
using CDLMDBInterface = bulk_file::BulkTaskTable;
using CDLMDevInfoMgmt = bulk_file::CDevInfoMgmt;

class CDLMDeviceNormalTaskAdapter : public bulk_file::NormalTaskAdapter {
public:
    using NormalTaskAdapter::NormalTaskAdapter;

protected: // the WiFi measurement of terminals starts and ends with the row
    u32 joined(bulk_file::TaskMibTable&, bulk_file::StDeviceTask&) override;
    void created(const bulk_file::StDeviceTask&) override;
    void deleting(const bulk_file::StDeviceTask&, const stCollectionTask&) override;

private:
    bool measuresWifi(const bulk_file::StDeviceTask&) const;
};

} // namespace dlm
