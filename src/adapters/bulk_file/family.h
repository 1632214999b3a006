#pragma once

#include "adapter_registry/adapter_interface.h"
#include "adapter_registry/mib_object.h"

#include <set>
#include <span>

struct structBulkDevTypeAttr;

namespace bulk_file {

struct StDeviceTask;

struct StTaskRow { // what the device is told of a task
    int iDevTaskIndex = -1, type = -1, mode = 2, period = 1, mainType = -1, subType = -1;
    std::string strStartTime = "00:00";
    std::set<int> capItems; // of all indicator groups that share the row
};

struct StFtpClientRow { // one upload
    int index = 0;
    std::string clientFile, destFile;
};

struct StTaskDirectory { // a task's row, and the directory that it writes now
    int iDevTaskIndex = 0;
    std::string strTaskName;
    u32 ulGranularity = 0;
    std::int64_t current = 0;
};

struct Family {               // all that tells one family of devices from the next: constants and small functions
    std::string_view adapter; // PMS_BULK_DEV_TASK.ADAPTER: "dlm", "kz"
    std::string_view name;    // in log texts: C<name>AdapterInterface
    // The row has task type and resource types already.
    void (*fillRow)(StTaskRow&, const stCollectionTask&, const StDeviceInfo&, const structBulkDevTypeAttr&);
    // Of the task table, in the order of the SET. Null: the usual ones.
    std::vector<MibObject> (*rowColumns)(const StDeviceInfo&) = nullptr;
    // Whether a row measures the resources of one main and sub type alone, not all of a resource type. Null: it does.
    bool (*hasTypes)(const StDeviceInfo&) = nullptr;
    u32 (*capItems)(const stCollectionTask&, std::set<int>&) = nullptr; // none is a failure; null: the family has none
    int (*fixedRow)(u32 indicatorGrpId) = nullptr;                      // 0, or null: the device is asked
    // Names the files of an hour that began so many hours before the present one. No client file: there are none.
    StFtpClientRow (*upload)(u32 devId, std::span<const StTaskDirectory>, refl::CDateTime hour, int hoursAgo) = nullptr;
    bool (*isMended)(const StDeviceTask& first) = nullptr; // after an outage; null: every device that is online
    // Writes northbound files without rows, for hours that are too old to be fetched.
    void (*emptyFiles)(u32 devId, refl::CDateTime periodEnd) = nullptr;
    EnCollectorType beside = EnCollectorType::Y1731; // of the other adapter that a device may have
    bool countsAll = false;                          // in one row: a further group changes nothing on the device
    bool changesRows = true;                         // makes a row anew for a task that has other indicators now
    bool clearsTable = false;  // before a new row, its CreateTaskOnDevice removes rows that nobody knows
    bool stopsTask = false;    // before its row is destroyed
    bool tellsProtocol = true; // of uploads; false: they say FTP and no port
    int noUploadRow = -1;      // is named, like -1, as the next row of a full FTP-client table
};

} // namespace bulk_file
