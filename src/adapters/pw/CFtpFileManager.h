#pragma once

#include "adapters/pw/history_files.h"

namespace pw {

struct CFtpFileManager {
    // Fetches the new files of the request's first device into its folder. Returns 0 with SFTP if a file has arrived,
    // with FTP if the last one has. Sets in the request whether a file has not changed.
    static u32 getDevFileByXFtp(stFileInfo&);
};

} // namespace pw
