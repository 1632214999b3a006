#pragma once

#include "files/remote_files.h"
#include "pm_common/threads.h"
#include "snmp/values.h"
#include "zarvo_sdk/types.h"

#include <string>

inline constexpr std::string_view kTransferTrap = "1.3.6.1.4.1.32473.6.103.2.1.3";

struct Upload {
    RemoteServer server;
    u32 row = 0;            // in the upload table; 0: it was not requested
    std::string clientFile; // names in the form of the table and of the trap
    std::string destination;
    std::string content;
};

struct UploadSettings {
    u16 ftpPort = 21, sftpPort = 22; // of all servers
    RemoteServer own{};              // for files that were not requested; no host: none are sent
    std::string directory;           // for files that are being sent
};

// Sends one file at a time.
class Uploads : public RequestWorkers<Upload> {
public:
    explicit Uploads(UploadSettings);
    ~Uploads() override { stop(); }

    void start(Upload);
    std::vector<std::vector<Vb>> takeReports(); // the contents of transfer traps for uploads that have ended
    // Of a task that is named "D<device>_…"; `place` is "<directory>/<row>".
    void startByItself(const std::string& task, const std::string& place, std::string content);

private:
    void processMsg(Upload&) override;

    const UploadSettings m_settings;
    std::mutex m_reportLock;
    std::vector<std::vector<Vb>> m_reports;
};

// Returns the file's path on the server: "version2|bulk_statistics|12|231215|6/3" and
// "bulk_statistics|D12_G15_I7_231200" are in the folder bulk_statistics.
std::string remotePath(const std::string& destination);
