#pragma once

#include "adapter_registry/CDevTable.h"
#include "adapters/bulk_file/device_tasks.h"
#include "adapters/bulk_file/family.h"

// The tables of bulk_file_mib.h on a device. An object serves one operation.
namespace bulk_file {

OctetStr getCapItemBitArray(const std::set<int>& items); // a bit for each, the highest one first

class ZARVO_API TaskMibTable : public CDevTable {
public:
    TaskMibTable(const Family&, PPSnmp&, DevicePtr, CollectTaskPtr = {});

    u32 init(const std::set<int>& capItems); // next free row, and what will stand in it. 0x39000519: none is free
    u32 AddTaskInfoOnDevice(StDeviceTask&);  // under the task's name; gives it the row
    // In place of its own row, else of one with its resource types that is not known. Refused, it has row 0 when the
    // old one is gone.
    u32 reCreateTaskOnDevice(StDeviceTask&, const std::map<int, taskInfo>& known);
    u32 findRow(const StDeviceTask&); // rc::NoRows: the device has lost it, and may have given it to another adapter
    bool hasCapItems(int devTaskIndex, const std::set<int>& capItems); // exactly these
    u32 deleteTaskInfoOnDevice(int devTaskIndex);
    u32 setTaskOnDeviceToRunning(int devTaskIndex);
    u32 getCurDirPath(int devTaskIndex, std::int64_t& directory); // 0: the device names none

private:
    u32 getNextIndex();
    void FillVBList(const StDeviceTask&);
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
    u32 getFTPClientNextIndex(int& index); // 0x39000519: no row is free
    // Tells the device to upload a file. The settings' password is enciphered, the device gets it in plain text.
    u32 AddFtpInfoOnDevice(const _StxFtpConfigInfo&, const StFtpClientRow&);
    void resetFTPClientTable(const std::set<int>& kept = {}); // rows 1 to 4, but for these

private:
    u32 FillVBList(const _StxFtpConfigInfo&, const StFtpClientRow&);
    u32 writeBulkTaskInfo();

    const Family& m_family;
};

} // namespace bulk_file
