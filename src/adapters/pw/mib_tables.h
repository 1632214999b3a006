#pragma once

#include "adapters/bulk_statistics/statistics_tables.h"

// The tables on a device. An object serves one operation.
namespace pw {

class CPWDevTaskMgmt : public bulk_statistics::StatisticsTable {
public:
    using StatisticsTable::StatisticsTable;

    // The device has a task of this kind afterwards. `name` says which: the service's own, or with `takesAny` the one
    // that is there.
    u32 addTaskInfoOnDevice(u32 period, bool isEVPN, bool takesAny, std::string& name);
    u32 createTask(const std::string& name, u32 period, bool isEVPN);
    u32 deleteTaskInfoOnDevice(const std::string& name, bool isEVPN); // also when it is gone already
    std::string getY1731TaskNameFrmDev(bool isEVPN);                  // empty: none is found
    u32 checkIfY1731Task(const std::string& name, bool isEVPN, bool& answer);
    u32 switchMeg(const std::string& oid, bool active);

private:
    int transferPeriod(u32 period) const;
    int writeBulkTaskInfo();
};

class CPWFtpMibTable : public bulk_statistics::UploadTable {
public:
    using UploadTable::UploadTable;

    // New rows, and new settings in those that stand.
    u32 AddFtpInfoOnDevice(const _StxFtpConfigInfo&, const std::string& directory);
    u32 updateFtpParameter(const _StxFtpConfigInfo&, const std::string& directory);
    u32 AddUploadConfigOnDevice(const _StxFtpConfigInfo&);
    u32 UpdateUploadConfigOnDevice(const _StxFtpConfigInfo&);

    u32 removeServer(const std::string& serverIP); // and that it is used

    u32 setDestinationFile(const std::vector<bulk_statistics::StFile>&, const std::string& serverIP); // uploads them

private:
    u32 writeServer(const _StxFtpConfigInfo&, const std::string& directory, bool isNew);
    void updatePMServerVpnType(const _StxFtpConfigInfo&, int type);
    u32 writeBulkTaskInfo(const std::string& refusal);
};

} // namespace pw
