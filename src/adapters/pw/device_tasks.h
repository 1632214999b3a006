#pragma once

#include "adapters/pw/database.h"
#include "adapters/pw/mib_tables.h"

#include <shared_mutex>

namespace pw {

struct stFileInfo;

// The adapter's tasks on the devices, one for ordinary resources and one for those of EVPN. All collections of a device
// share them. Each step is done on the device first, then in the database, then here, so the same command ends what a
// crash has left half done.
//
// A command holds lockDevice() from its first look at a device's tasks until the collections are known, or forgotten:
// files are asked for at the same time, and missing tasks are then made.
class CPWDevInfoMgmt {
public:
    static CPWDevInfoMgmt& getInstance();
    explicit CPWDevInfoMgmt(bool discoversAll) : m_discoversAll(discoversAll) {}
    u32 init(); // as the database has them

    std::unique_lock<std::mutex> lockDevice(u32 devId) { return m_users.lockDevice(devId); }
    Result createTaskOnDevice(const stCollectionTask&, bool isEVPN);
    // For the collections that are on. Those from before the device was in PM mode have none: its files were fetched.
    void createMissingTasks(u32 devId);
    // With its last collection. Out of reach: it is forgotten, and taken over when it is needed again.
    Result deleteTaskOnDevice(const stCollectionTask&, bool isEVPN, bool isInReach = true);
    std::string getDeviceTaskName(const stPWTaskNameKey&) const; // empty: none

    // Has the request's device upload its newest files, into a folder that is there afterwards. The request gets the
    // name of the first one.
    Result getFilesFromDevice(stFileInfo&);

    // Where it uploads to. Set: when the account has changed since it was told.
    enum class Upload { Set = 1, Modify = 2 };
    Result handleXftpParaOnDevice(const stCollectionTask&, Upload);

private:
    struct Reached { // a device, ready for requests
        int status = 0;
        PPSnmp session{status};
        DevicePtr device;
    };
    static u32 reach(u32 devId, Reached&);

    enum class EnTaskOperType { Add = 0, Delete = 1 };
    void UpdtDevTaskName(EnTaskOperType, const stPWTaskNameKey&, const std::string& name);
    Result UpdtDevTaskInfo(EnTaskOperType, const stPWDevCollectKey&, bool isEVPN);             // in the table, too
    Result UpdtResourceInfo(EnTaskOperType, const stCollectionTask&, const std::string& task); // likewise
    Result removeTask(const stPWTaskNameKey&, const std::string& name, bool isInReach = true);
    Result setXFtpInfoToDevice(const stCollectionTask&, CPWFtpMibTable&);
    Result modifyXFtpInfoOnDevice(const stCollectionTask&, CPWFtpMibTable&);
    u32 newestFiles(const stFileInfo&, CPWDevTaskMgmt&, std::vector<bulk_statistics::StFile>&);
    void restoreTask(const stCollectionTask&, bool isEVPN, const std::string& name, CPWDevTaskMgmt&);

    const bool m_discoversAll;
    ResourceUsers m_users;
    mutable std::shared_mutex m_lock;
    std::map<stPWTaskNameKey, std::string> m_mapDevTaskName;
    std::map<u32, refl::CDateTime> m_uploadTimes; // of the account that a device knows
    std::map<u32, std::string> m_uploadServers;   // its address
};

} // namespace pw
