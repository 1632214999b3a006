#pragma once

#include "adapters/bulk_file/upload_adapter.h"
#include "adapters/kz/CKZDBInterface.h"

// The KZ access devices.
namespace kz {

extern const bulk_file::Family kFamily;

int getBulkPollingPeriod(int minutes); // in the devices' numbering

class CKZIndicatorMibTable : public CDevTable {
public:
    using CDevTable::CDevTable;
    // Adds those that the row doesn't have yet; new rows are not queried.
    u32 AddIndicatorsonDevice(int devTaskIndex, const std::set<std::string>& indicators, bool isNewRow);
    u32 remove(int devTaskIndex, const std::set<std::string>& indicators);
};

class CKZResourceMibTable : public CDevTable {
public:
    using CDevTable::CDevTable;
    u32 AddResourcesOnDevice(int devTaskIndex, const std::string& ifIndex);
};

using CKZTaskMibTable = bulk_file::TaskMibTable;
using CKZFtpMibTable = bulk_file::FtpMibTable;
using CKZAsyncRequestProcessor = bulk_file::CAsyncRequestProcessor;
using CKZDeviceResponseProcessor = bulk_file::CDeviceResponseProcessor;
using CKZBulkFileReqCount = bulk_file::CBulkFileReqCount;
using CKZDevInfoMgmt = bulk_file::CDevInfoMgmt;

class CKZDeviceNormalTaskAdapter : public bulk_file::NormalTaskAdapter {
public:
    using NormalTaskAdapter::NormalTaskAdapter;

protected:
    u32 CreateTaskOnDevice(bulk_file::TaskMibTable&, bulk_file::StDeviceTask&) override;
    u32 joined(bulk_file::TaskMibTable&, bulk_file::StDeviceTask&) override;
    // A template may have new indicators that the device doesn't have yet, so the device is queried.
    bool isCounted(const bulk_file::StDeviceTask&, const stCollectionTask&) const override { return false; }
    // The indicators of other groups are kept.
    void deleting(const bulk_file::StDeviceTask&, const stCollectionTask&) override;

private:
    u32 removeUnknownRows(bulk_file::TaskMibTable&, u32 devId) const;
    static u32 addIndicators(const bulk_file::TaskMibTable&, const bulk_file::StDeviceTask&,
                             const std::set<std::string>&, bool isNewRow = false);
};

} // namespace kz
