#pragma once

#include "adapter_registry/adapter_interface.h"
#include "common/constants.h"

#include <mutex>

namespace ksl8 {

// Empties the folders that devices upload to, every TMPDIR_DEL_DAYS at TMPDIR_DEL_TIME.
class OldUploads {
public:
    // Does nothing before that time; the tasks contain the upload account's folder.
    void delOldKSL8Directory(const CollectTaskSet&);

private:
    std::mutex m_lock;
    int m_days = 0;
    std::string m_time;
    refl::CDateTime m_next = MAX_VARDBDATE;
};

// Returns the next "HH:MM", plus this number of days.
refl::CDateTime getTimeToDelFolder(int days, const std::string& time, refl::CDateTime now);

} // namespace ksl8
