#pragma once

#include "adapters/bulk_statistics/statistics_tables.h"

// Tables on a device. Create an object for each operation.
namespace pw {

class CPWDevTaskMgmt : public bulk_statistics::StatisticsTable {
public:
    using StatisticsTable::StatisticsTable;

    // Makes sure that the device has a task of this type. `name` returns its name: the service's own task, or with
    // `takesAny` the existing one.
    u32 addTaskInfoOnDevice(u32 period, bool isEVPN, bool takesAny, std::string& name);
    u32 createTask(const std::string& name, u32 period, bool isEVPN);
    u32 deleteTaskInfoOnDevice(const std::string& name, bool isEVPN); // also succeeds if it doesn't exist
    std::string getY1731TaskNameFrmDev(bool isEVPN);                  // empty: not found
    u32 checkIfY1731Task(const std::string& name, bool isEVPN, bool& answer);
    u32 switchMeg(const std::string& oid, bool active);

private:
    int transferPeriod(u32 period) const;
    int writeBulkTaskInfo();
};

class CPWFtpMibTable : public bulk_statistics::UploadTable {
public:
    using UploadTable::UploadTable;

    // These functions create rows, or change the settings in existing ones.
    u32 AddFtpInfoOnDevice(const _StxFtpConfigInfo&, const std::string& directory);
    u32 updateFtpParameter(const _StxFtpConfigInfo&, const std::string& directory);
    u32 AddUploadConfigOnDevice(const _StxFtpConfigInfo&);
    u32 UpdateUploadConfigOnDevice(const _StxFtpConfigInfo&);

    u32 removeServer(const std::string& serverIP); // also deletes the row that uses it

    // The device uploads these files.
    u32 setDestinationFile(const std::vector<bulk_statistics::StFile>&, const std::string& serverIP);

private:
    u32 writeServer(const _StxFtpConfigInfo&, const std::string& directory, bool isNew);
    void updatePMServerVpnType(const _StxFtpConfigInfo&, int type);
    u32 writeBulkTaskInfo(const std::string& refusal);
};

} // namespace pw
