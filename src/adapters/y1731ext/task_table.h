#pragma once

#include "adapters/bulk_file/device_tasks.h"

namespace y1731ext {

// PMS_Y1731EXT_TASK_RES, with a row for each resource that a task measures.
class CY1731ExtBulkDBInterface : public bulk_file::TaskTable {
public:
    explicit CY1731ExtBulkDBInterface(std::string_view /*adapter*/) {}
    u32 load(std::vector<bulk_file::StDeviceTask>&, bulk_file::ResourceUsers&) override;
    // It takes the place of what was stored for its resource types. Another task in its row has none any longer.
    u32 UpdtTaskInfoInDB(const bulk_file::StDeviceTask&, std::vector<std::string>& resources) override;
    u32 addResources(const bulk_file::StDeviceTask&, std::vector<std::string>& resources) override;
    u32 deleteResIDFromDBByDevID(const bulk_file::StDeviceTask&, const std::vector<std::string>& resources) override;
    u32 deleteTaskInfo(const bulk_file::StDeviceTask&) override;
};

} // namespace y1731ext
