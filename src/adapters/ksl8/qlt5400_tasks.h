#pragma once

#include "adapters/ksl8/mib_tables.h"

namespace ksl8 {

// Task rows of the QLT5400 model. They have a type, and their period is in seconds.
class CKSL8QLT5400TaskMibTable final : public CKSL8TaskMibTable {
public:
    using CKSL8TaskMibTable::CKSL8TaskMibTable;

    // Changes the period of a task that the device already has. If there is no such task, nothing is changed.
    Result checkAndModifyDefaultCustomTask(const std::string& name, u32 seconds);

protected:
    u32 FillVBList(const stK8DevInfoKey&, const std::string& name, u32 templateId, u32 realTimeId) override;

private:
    u32 handleNonRTPTaskVBs(const stK8DevInfoKey&, const std::string& row, u32 templateId, int& taskType);
    int doesDefaultCustomTaskExist(const std::string& name, bool& exists);
};

} // namespace ksl8
