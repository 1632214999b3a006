#pragma once

#include "adapter_registry/CDevTable.h"
#include "adapters/bulk_file/device_tasks.h"
#include "adapters/bulk_file/family.h"

// The tables of bulk_file_mib.h on a device. Create an object for each operation.
namespace bulk_file {

OctetStr getCapItemBitArray(const std::set<int>& items); // one bit for each item, beginning with the highest bit

class ZARVO_API TaskMibTable : public CDevTable {
public:
    TaskMibTable(const Family&, PPSnmp&, DevicePtr, CollectTaskPtr = {});

    // Finds the next free row, and prepares its contents. rc::DeviceTableFull: there is none.
    u32 init(const std::set<int>& capItems);
    u32 AddTaskInfoOnDevice(StDeviceTask&); // with the task's name; sets its row
    // Replaces the task's own row, or else an unknown one with the same resource types. If the device rejects this and
    // the old row was deleted, the task has row 0.
    u32 reCreateTaskOnDevice(StDeviceTask&, const std::map<int, taskInfo>& known);
    u32 findRow(const StDeviceTask&); // rc::NoRows: the device has lost it, and may have assigned it to another adapter
    bool hasCapItems(int devTaskIndex, const std::set<int>& capItems); // whether it has exactly these
    u32 deleteTaskInfoOnDevice(int devTaskIndex);
    u32 setTaskOnDeviceToRunning(int devTaskIndex);
    u32 getCurDirPath(int devTaskIndex, std::int64_t& directory); // below 1: there is none

private:
    u32 getNextIndex();
    void FillVBList(const StDeviceTask&);
    u32 createRow(StDeviceTask);
    u32 writeBulkTaskInfo();
    u32 getTaskIndexOnDevice(const std::map<int, taskInfo>& known, int& index);
    enum class Row { Absent, Other, Ours, Unreadable };
    Row isCurrentTaskMatching(int index);

    const Family& m_family;
    StTaskRow m_row;
};

class ZARVO_API FtpMibTable : public CDevTable {
public:
    FtpMibTable(const Family&, PPSnmp&, DevicePtr);
    u32 getFTPClientNextIndex(int& index); // rc::DeviceTableFull: there is no free row
    // Makes the device upload a file. The password in the settings is encrypted, but the device gets it in plain text.
    u32 AddFtpInfoOnDevice(const _StxFtpConfigInfo&, const StFtpClientRow&);
    void resetFTPClientTable(const std::set<int>& kept = {}); // deletes rows 1 to 4, except these

private:
    u32 FillVBList(const _StxFtpConfigInfo&, const StFtpClientRow&);
    u32 writeBulkTaskInfo();

    const Family& m_family;
};

} // namespace bulk_file
