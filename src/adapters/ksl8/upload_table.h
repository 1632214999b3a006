#pragma once

#include "adapters/bulk_statistics/statistics_tables.h"

namespace ksl8 {

// The server that a device uploads its files to: a row for the server, and one that makes tasks use it.
class CKSL8FtpMibTable : public bulk_statistics::UploadTable {
public:
    using UploadTable::UploadTable;

    // A VPN type of 0 is not sent. QLT5400 devices have a separate setting for it.
    u32 AddFtpInfoOnDevice(const _StxFtpConfigInfo&, const std::string& directory, int vpnType);
    u32 updateFtpParameter(const _StxFtpConfigInfo&, const std::string& directory, int vpnType);
    u32 DelFtpInfoOnDevice(const std::string& serverAddress);

    u32 AddUploadConfigOnDevice(const _StxFtpConfigInfo&);
    u32 UpdateUploadConfigOnDevice(const _StxFtpConfigInfo&); // returns the device's result
    u32 DelUploadConfigOnDevice(const std::string& serverAddress);

private:
    u32 writeServer(const _StxFtpConfigInfo&, const std::string& directory, int vpnType, bool isNew);
    int writeBulkTaskInfo();
};

} // namespace ksl8
