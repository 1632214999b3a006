#pragma once

#include "adapter_registry/CDevTable.h"
#include "adapter_registry/mib_object.h"
#include "tracelog/tracelog.h"

// The tables of bulk_statistics_mib.h on a device. An object serves one operation. Devices that are not reached
// directly get their requests over the NE channel.
namespace bulk_statistics {

struct StFile { // a task's newest file
    std::string task;
    u32 number = 0;
    std::string name;
};

class ZARVO_API StatisticsTable : public CDevTable {
public:
    using CDevTable::CDevTable;
    u32 getCurFileIndex(StFile&); // of its task. 2: there is none yet
    u32 getFileName(StFile&);     // of its task and number

protected:
    // These append bindings, send() takes them to the device.
    void addTask(const std::string& task, u32 granularity, int transferPeriod); // files are uploaded every so many
    void addTaskStatus(const std::string& task, int rowStatus);
    void addResource(const std::string& task, u32 objectType, const std::string& object, int rowStatus); // "*": all

    // send(), with a refusal in the log, under this text
    int sendLogged(const std::string& refusal, Pdu& sent, const LocationInfo& = std::source_location::current());
    int exchange(Pdu&, int type) override;

    template <class Value> u32 readValue(const MibObject& column, const std::string& row, Value&); // 2: there is none
};

class ZARVO_API UploadTable : public StatisticsTable { // where to: rows by a name for the server
public:
    using StatisticsTable::StatisticsTable;

protected:
    // False: the password can't be deciphered, and nothing is appended. An old row gets new settings.
    bool addServer(const std::string& row, const _StxFtpConfigInfo&, const std::string& directory, bool isNew);
    void addServerStatus(const std::string& row, int rowStatus);
    void addVpnType(const std::string& row, int type);
    void addUpload(const std::string& row, int rowStatus);                      // 0: it stands, and is written again
    void addFileList(const std::string& row, const std::vector<StFile>& files); // to be uploaded at once
};

// Whether a row is as its status was to make it: written, or refused because it stands already or is gone.
ZARVO_API bool isAsWanted(int result, int rowStatus);

// False: names that come from outside, and could lead out of the folder that they are put into.
ZARVO_API bool isFileName(const std::string&);

ZARVO_API void removeDots(std::string&); // addresses in the names of rows: "10.1.2.3" is "10123"

// Where a device uploads to, below the account's home: "Bulk_Stat/KSL/12". The device is told "ftproot/" in front of
// it.
ZARVO_API std::string uploadFolder(const std::string& family, u32 devId);
ZARVO_API u32 makeUploadFolder(const _StxFtpConfigInfo&,
                               const std::string& folder); // the account's user can write there

} // namespace bulk_statistics
