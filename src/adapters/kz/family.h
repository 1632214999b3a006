#pragma once

#include "adapter_registry/mib_object.h"
#include "adapters/bulk_file/task_adapter.h"

// The KZ access devices.
namespace kz {

extern const bulk_file::Family kFamily;

int getBulkPollingPeriod(int minutes); // as the devices number them

// Below a task's row; the index begins with the task's.
inline constexpr MibObject kIndicatorRowStatus{"1.3.6.1.4.1.32473.6.103.1.2.1.1.2", SnmpSyntax::Integer32},
    kResourceIfIndex{"1.3.6.1.4.1.32473.6.103.1.3.2.1.2", SnmpSyntax::Octets},
    kResourceRowStatus{"1.3.6.1.4.1.32473.6.103.1.3.2.1.4", SnmpSyntax::Integer32};

class CKZIndicatorMibTable : public CDevTable {
public:
    using CDevTable::CDevTable;
    u32 AddIndicatorsonDevice(int devTaskIndex); // those of the collect task that the row hasn't yet
};

class CKZResourceMibTable : public CDevTable {
public:
    using CDevTable::CDevTable;
    u32 AddResourcesOnDevice(int devTaskIndex, const std::string& ifIndex);
};

using CKZTaskMibTable = bulk_file::TaskMibTable;
using CKZDBInterface = bulk_file::BulkTaskTable;
using CKZDevInfoMgmt = bulk_file::CDevInfoMgmt;
using CKZAdapterInterface = bulk_file::AdapterInterface;

class CKZDeviceNormalTaskAdapter : public bulk_file::NormalTaskAdapter {
public:
    explicit CKZDeviceNormalTaskAdapter(CKZDevInfoMgmt&);

protected:
    u32 CreateTaskOnDevice(bulk_file::TaskMibTable&, bulk_file::StDeviceTask&) override;
    u32 joined(bulk_file::TaskMibTable&, bulk_file::StDeviceTask&) override;

private:
    u32 removeUnknownRows(bulk_file::TaskMibTable&, u32 devId) const;
};

} // namespace kz
