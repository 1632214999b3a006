#pragma once

#include "adapter_registry/adapter_interface.h"
#include "common/constants.h"

#include <mutex>

namespace ksl8 {

// Empties the folders into which devices upload, every TMPDIR_DEL_DAYS at TMPDIR_DEL_TIME.
class OldUploads {
public:
    void delOldKSL8Directory(const CollectTaskSet&); // when it is time; the tasks tell the upload account's folder

private:
    std::mutex m_lock;
    int m_days = 0;
    std::string m_time;
    refl::CDateTime m_next = MAX_VARDBDATE;
};

// The next "HH:MM", and that many days later.
refl::CDateTime getTimeToDelFolder(int days, const std::string& time, refl::CDateTime now);

} // namespace ksl8
