#pragma once

#include "adapter_registry/CDevTable.h"
#include "adapter_registry/mib_object.h"
#include "tracelog/tracelog.h"

// The tables of bulk_statistics_mib.h on a device. Create an object for each operation. Requests to devices that can't
// be reached directly go over the NE channel.
namespace bulk_statistics {

struct StFile { // the latest file of a task
    std::string task;
    u32 number = 0;
    std::string name;
};

class ZARVO_API StatisticsTable : public CDevTable {
public:
    using CDevTable::CDevTable;
    u32 getCurFileIndex(StFile&); // for its task. 2: there is none yet
    u32 getFileName(StFile&);     // for its task and number

protected:
    // These functions append bindings; send() sends them to the device.
    void addTask(const std::string& task, u32 granularity, int transferPeriod); // number of periods between uploads
    void addTaskStatus(const std::string& task, int rowStatus);
    void addResource(const std::string& task, u32 objectType, const std::string& object, int rowStatus); // "*": all

    // calls send(); if the device refuses, this text is logged
    int sendLogged(const std::string& refusal, Pdu& sent, const LocationInfo& = std::source_location::current());
    int exchange(Pdu&, int type) override;

    // 2: it doesn't exist.
    template <class Value> u32 readValue(const MibObject& column, const std::string& row, Value&);
};

class ZARVO_API UploadTable : public StatisticsTable { // where files are uploaded: rows identified by a server name
public:
    using StatisticsTable::StatisticsTable;

protected:
    // False: the password can't be decrypted, and nothing is appended. Existing rows get new settings.
    bool addServer(const std::string& row, const _StxFtpConfigInfo&, const std::string& directory, bool isNew);
    void addServerStatus(const std::string& row, int rowStatus);
    void addVpnType(const std::string& row, int type);
    void addUpload(const std::string& row, int rowStatus);                      // 0: the row exists and is updated
    void addFileList(const std::string& row, const std::vector<StFile>& files); // to be uploaded immediately
};

// Whether a row now has the intended state: it was written, or the device refused because it already exists or is
// already deleted.
ZARVO_API bool isAsWanted(int result, int rowStatus);

// False: external names that could lead to another folder.
ZARVO_API bool isFileName(const std::string&);

ZARVO_API void removeDots(std::string&); // for addresses in the names of rows: "10.1.2.3" becomes "10123"

// The device's upload folder below the account's home: "Bulk_Stat/KSL/12". For the device, "ftproot/" is added at the
// beginning.
ZARVO_API std::string uploadFolder(const std::string& family, u32 devId);
ZARVO_API u32 makeUploadFolder(const _StxFtpConfigInfo&,
                               const std::string& folder); // the account's user can write to it

} // namespace bulk_statistics
