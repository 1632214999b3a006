#pragma once

#include "adapters/bulk_file/mib_tables.h"
#include "pm_common/threads.h"

// Requests statistics files that devices still have.
namespace bulk_file {

struct UploadDevice { // shared by several requests to a device
    const Family& family;
    PPSnmp& session;
    DevicePtr record;
    bool isCleared = false; // whether its FTP-client table was cleared, which is done only once
    std::set<int> uploads;  // rows in this table that these requests have created
};

// Returns the current directories of running tasks. Tasks without one are skipped, and silent devices are only queried
// once. The caller must have the device's turn.
ZARVO_API std::vector<StTaskDirectory> readDirectories(const UploadDevice&, CDevInfoMgmt&,
                                                       const std::set<stDevInfoKey>&);
// Also 0 if the device has no files for that hour.
ZARVO_API u32 requestUpload(UploadDevice&, const _StxFtpConfigInfo&, std::span<const StTaskDirectory>,
                            refl::CDateTime thisHour, int hoursAgo);

// For use after an outage: requests the files since a task's time, for up to three full hours, from all devices that
// are online.
ZARVO_API int hoursToMend(refl::CDateTime since, refl::CDateTime now);
ZARVO_API void sendFileMendingReqToDev(const Family&, CDevInfoMgmt&, const std::vector<TaskPtr>& late,
                                       const _StxFtpConfigInfo&, refl::CDateTime now);
// Does this once, after a delay, if the settings enable it. Family and tasks must remain valid.
ZARVO_API CTimerHandlerTask::Registration mendAfterStart(const Family&, CDevInfoMgmt&);

} // namespace bulk_file
