#pragma once

#include "adapters/bulk_statistics/statistics_tables.h"
#include "adapters/ksl8/records.h"

#include <span>

// Tables on a device. Create an object for each operation.
namespace ksl8 {

class CKSL8TaskMibTable : public bulk_statistics::UploadTable {
public:
    using UploadTable::UploadTable;

    // kDone, kStandsAlready, kRefused, or a time-out
    int AddTaskInfoOnDevice(const stK8DevInfoKey&, const std::string& name, u32 templateId, u32 realTimeId);
    int deleteTaskInfoOnDevice(const std::string& name); // returns the device's result
    int doesTaskExist(const std::string& name, bool& exists);
    Result getFile(const std::vector<bulk_statistics::StFile>&, const std::string& serverAddress); // to be uploaded now

protected:
    // Creates the row's bindings. If this fails, nothing is sent.
    virtual u32 FillVBList(const stK8DevInfoKey&, const std::string& name, u32 templateId, u32 realTimeId);
    int transferPeriod(const stK8DevInfoKey&) const; // number of periods between uploads
    int writeBulkTaskInfo();                         // returns the unconverted result, and logs it
};

class CKSL8ResourceMibTable : public bulk_statistics::StatisticsTable {
public:
    using StatisticsTable::StatisticsTable;

    // Writes rows for resources, identified by their names on the device: kCreateAndGo or kDestroy, all or none.
    // Returns 0 or the device's error; `refused` is the position of the row that it reported, starting at 0, or -1.
    int writeKsl8ResInfo(const std::string& task, u32 objectType, std::span<const std::string> names, int rowStatus,
                         int& refused);
    int configAllResources(const std::string& task, u32 objectType, int rowStatus); // one row for all there are
};

} // namespace ksl8
