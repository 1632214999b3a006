#pragma once

#include "adapters/bulk_file/mib_tables.h"
#include "pm_common/threads.h"

// Devices are asked for statistics files that they still have.
namespace bulk_file {

struct UploadDevice { // for all requests to a device in one go
    const Family& family;
    PPSnmp& session;
    DevicePtr record;
    bool isCleared = false; // its FTP-client table: at most once
    std::set<int> uploads;  // rows there that these requests have made
};

// Directories of running tasks as the device has them now; a task that it doesn't tell of is left out, and a silent
// device is asked once. The caller has locked the device.
ZARVO_API std::vector<StTaskDirectory> readDirectories(const UploadDevice&, CDevInfoMgmt&,
                                                       const std::set<stDevInfoKey>&);
// 0 also when the device has no files of that hour.
ZARVO_API u32 requestUpload(UploadDevice&, const _StxFtpConfigInfo&, std::span<const StTaskDirectory>,
                            refl::CDateTime thisHour, int hoursAgo);

// After an outage: whole hours since a task's time, at most three, from each device that is online.
ZARVO_API int hoursToMend(refl::CDateTime since, refl::CDateTime now);
ZARVO_API void sendFileMendingReqToDev(const Family&, CDevInfoMgmt&, const std::vector<TaskPtr>& late,
                                       const _StxFtpConfigInfo&, refl::CDateTime now);
// Does it once, some time from now, where the settings want it. Family and tasks stay.
ZARVO_API CTimerHandlerTask::Registration mendAfterStart(const Family&, CDevInfoMgmt&);

} // namespace bulk_file
