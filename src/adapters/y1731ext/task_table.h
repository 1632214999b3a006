#pragma once

#include "adapters/bulk_file/device_tasks.h"

namespace y1731ext {

// The table PMS_Y1731EXT_TASK_RES, which has a row for each resource that a task measures.
class CY1731ExtBulkDBInterface : public bulk_file::TaskTable {
public:
    explicit CY1731ExtBulkDBInterface(std::string_view /*adapter*/) {}
    u32 load(std::vector<bulk_file::StDeviceTask>&, bulk_file::ResourceUsers&) override;
    // Replaces what was stored for the task's resource types. If another task had the same row, it no longer has one.
    u32 UpdtTaskInfoInDB(const bulk_file::StDeviceTask&, std::vector<std::string>& resources) override;
    u32 addResources(const bulk_file::StDeviceTask&, std::vector<std::string>& resources) override;
    u32 deleteResIDFromDBByDevID(const bulk_file::StDeviceTask&, const std::vector<std::string>& resources) override;
    u32 deleteTaskInfo(const bulk_file::StDeviceTask&) override;
};

} // namespace y1731ext
