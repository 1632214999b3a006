#pragma once

#include "adapters/bulk_statistics/statistics_tables.h"
#include "adapters/ksl8/records.h"

#include <span>

// Tables on a device. An object serves one operation.
namespace ksl8 {

class CKSL8TaskMibTable : public bulk_statistics::UploadTable {
public:
    using UploadTable::UploadTable;

    // kDone, kStandsAlready, kRefused, or a time-out
    int AddTaskInfoOnDevice(const stK8DevInfoKey&, const std::string& name, u32 templateId, u32 realTimeId);
    Result deleteTaskInfoOnDevice(const std::string& name); // 0 also when it is not there
    int doesTaskExist(const std::string& name, bool& exists);
    Result getFile(const std::vector<bulk_statistics::StFile>&, const std::string& serverAddress); // to be uploaded now

protected:
    // The row's bindings. A failure: nothing is sent.
    virtual u32 FillVBList(const stK8DevInfoKey&, const std::string& name, u32 templateId, u32 realTimeId);
    int transferPeriod(const stK8DevInfoKey&) const; // files are uploaded every so many periods
    int writeBulkTaskInfo();                         // the raw result, logged
};

class CKSL8ResourceMibTable : public bulk_statistics::StatisticsTable {
public:
    using StatisticsTable::StatisticsTable;

    // Rows for resources, by their names on the device: kCreateAndGo or kDestroy, all or none. 0, or what the device
    // said; `refused` is the position of the row that it named, from 0, or -1.
    int writeKsl8ResInfo(const std::string& task, u32 objectType, std::span<const std::string> names, int rowStatus,
                         int& refused);
    int configAllResources(const std::string& task, u32 objectType, int rowStatus); // one row for all there are
};

} // namespace ksl8
