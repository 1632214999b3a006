#pragma once

#include "pm_common/threads.h"
#include "zarvo_sdk/types.h"

#include <string>
#include <vector>

namespace nbi_export {

struct StPushDestination {
    std::string host, user;
    std::string password; // encrypted
    std::string remoteDirectory;
    std::string protocol; // "FTP" or "SFTP"
    int retryCount = 0;   // further attempts for each file
    int port = 0;
};
struct StPushFileEntry {
    std::string localPath;
    std::string remoteName; // empty: that of the local file
};
struct StPushFiles {
    std::vector<StPushDestination> destinations;
    std::vector<StPushFileEntry> files;
};

// Sends finished files to other systems. What becomes of them stands in the log; what still waits when it ends is not
// sent.
class CPushFilesTask : public RequestWorkers<StPushFiles> {
public:
    CPushFilesTask();
    ~CPushFilesTask() override { stop(); }

protected:
    void processMsg(StPushFiles&) override;
};

} // namespace nbi_export
