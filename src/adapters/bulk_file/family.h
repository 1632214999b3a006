#pragma once

#include "adapter_registry/adapter_interface.h"
#include "adapter_registry/mib_object.h"

#include <set>
#include <span>

struct structBulkDevTypeAttr;

namespace bulk_file {

struct StDeviceTask;

struct StTaskRow { // the configuration of a task on the device
    int iDevTaskIndex = -1, type = -1, mode = 2, period = 1, mainType = -1, subType = -1;
    std::string strStartTime = "00:00";
    std::set<int> capItems; // of all indicator groups that share the row
};

struct StFtpClientRow { // an upload
    int index = 0;
    std::string clientFile, destFile;
};

struct StTaskDirectory { // a task's row, and the directory that it is writing to
    int iDevTaskIndex = 0;
    std::string strTaskName;
    u32 ulGranularity = 0;
    std::int64_t current = 0;
};

struct Family {               // everything that differs between families of devices: constants and small functions
    std::string_view adapter; // PMS_BULK_DEV_TASK.ADAPTER: "dlm", "kz"
    std::string_view former;  // the same for the adapter that its devices may have had before; "": none
    std::string_view name;    // in log texts: C<name>AdapterInterface
    // Task type and resource types are already set in the row.
    void (*fillRow)(StTaskRow&, const stCollectionTask&, const StDeviceInfo&, const structBulkDevTypeAttr&);
    // The columns of the task table, in the order of the SET. Null: the usual ones.
    std::vector<MibObject> (*rowColumns)(const StDeviceInfo&) = nullptr;
    // Whether a row only measures resources of one main and sub type, instead of all in a resource type. Null: it does.
    bool (*hasTypes)(const StDeviceInfo&) = nullptr;
    // An empty result is a failure; null: not used in this family.
    u32 (*capItems)(const stCollectionTask&, std::set<int>&) = nullptr;
    int (*fixedRow)(u32 indicatorGrpId) = nullptr; // 0 or null: the device assigns it
    // Returns the names of an hour's files; hoursAgo is the number of hours before the current one. If the client file
    // is empty, there are none.
    StFtpClientRow (*upload)(u32 devId, std::span<const StTaskDirectory>, refl::CDateTime hour, int hoursAgo) = nullptr;
    bool (*isMended)(const StDeviceTask& first) = nullptr; // after an outage; null: all devices that are online
    // Writes northbound files without rows, for hours that are too old to be fetched.
    void (*emptyFiles)(u32 devId, refl::CDateTime periodEnd) = nullptr;
    EnCollectorType beside = EnCollectorType::Y1731; // type of the other adapter that a device may have
    bool countsAll = false;                          // if they share a row, another group changes nothing on the device
    bool changesRows = true;                         // recreates a row if the indicators of its task have changed
    bool clearsTable = false;                        // before creating a row, CreateTaskOnDevice deletes unknown ones
    bool stopsTask = false;                          // before its row is deleted
    bool tellsProtocol = true;                       // of uploads; false: always FTP, without a port
    int noUploadRow = -1; // besides -1, what a device returns as the next row of a full FTP-client table
};

} // namespace bulk_file
