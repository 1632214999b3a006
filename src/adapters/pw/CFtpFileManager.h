#pragma once

#include "adapters/pw/history_files.h"

namespace pw {

struct CFtpFileManager {
    // Fetches the new files of the request's first device into its folder. 0: by SFTP, when one has come; by FTP, when
    // the last one has. Tells in the request whether a file has not changed.
    static u32 getDevFileByXFtp(stFileInfo&);
};

} // namespace pw
