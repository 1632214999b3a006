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
    int retryCount = 0;   // additional attempts for each file
    int port = 0;
};
struct StPushFileEntry {
    std::string localPath;
    std::string remoteName; // empty: the same as the local name
};
struct StPushFiles {
    std::vector<StPushDestination> destinations;
    std::vector<StPushFileEntry> files;
};

// Sends finished files to other systems. The log contains the results. Files that are still waiting on shutdown are not
// sent.
class CPushFilesTask : public RequestWorkers<StPushFiles> {
public:
    CPushFilesTask();
    ~CPushFilesTask() override { stop(); }

protected:
    void processMsg(StPushFiles&) override;
};

} // namespace nbi_export
