#pragma once

#include "adapters/pw/database.h"
#include "adapters/pw/mib_tables.h"

#include <shared_mutex>

namespace pw {

struct stFileInfo;

// The adapter's tasks on the devices: one for normal resources and one for EVPN resources. All collections of a device
// share them. Each step changes the device first, then the database, then the memory, so after a crash, repeating the
// command completes it.
class CPWDevInfoMgmt {
public:
    static CPWDevInfoMgmt& getInstance();
    explicit CPWDevInfoMgmt(bool discoversAll) : m_discoversAll(discoversAll) {}
    u32 init(); // reads them from the database

    Result createTaskOnDevice(const stCollectionTask&, bool isEVPN);
    // Creates tasks for active collections. If a collection is older than the device's PM mode, it has none, because
    // the device's files were fetched until then.
    void createMissingTasks(u32 devId);
    // Deletes the task together with its last collection. If the device can't be reached, the task is only forgotten,
    // and used again when it is needed.
    Result deleteTaskOnDevice(const stCollectionTask&, bool isEVPN, bool isInReach = true);
    std::string getDeviceTaskName(const stPWTaskNameKey&) const; // empty: there is none

    // Makes the request's device upload its latest files to a folder, which is created if necessary. Sets the name of
    // the first file in the request.
    Result getFilesFromDevice(stFileInfo&);

    // The upload server. Set: if the account has changed since it was set on the device.
    enum class Upload { Set = 1, Modify = 2 };
    Result handleXftpParaOnDevice(const stCollectionTask&, Upload);

private:
    struct Reached { // a device that is ready for requests
        int status = 0;
        PPSnmp session{status};
        DevicePtr device;
    };
    static u32 reach(u32 devId, Reached&);

    enum class EnTaskOperType { Add = 0, Delete = 1 };
    void UpdtDevTaskName(EnTaskOperType, const stPWTaskNameKey&, const std::string& name);
    Result UpdtDevTaskInfo(EnTaskOperType, const stPWDevCollectKey&, bool isEVPN);             // also in the table
    Result UpdtResourceInfo(EnTaskOperType, const stCollectionTask&, const std::string& task); // the same
    Result removeTask(const stPWTaskNameKey&, const std::string& name, bool isInReach = true);
    Result setXFtpInfoToDevice(const stCollectionTask&, CPWFtpMibTable&);
    Result modifyXFtpInfoOnDevice(const stCollectionTask&, CPWFtpMibTable&);
    u32 newestFiles(const stFileInfo&, CPWDevTaskMgmt&, std::vector<bulk_statistics::StFile>&);
    void restoreTask(const stCollectionTask&, bool isEVPN, const std::string& name, CPWDevTaskMgmt&);

    const bool m_discoversAll;
    ResourceUsers m_users;
    mutable std::shared_mutex m_lock;
    std::map<stPWTaskNameKey, std::string> m_mapDevTaskName;
    // When the account that the device uses was changed, and the protocol, which depends on the device's version.
    std::map<u32, std::pair<refl::CDateTime, u32>> m_uploadSettings;
    std::map<u32, std::string> m_uploadServers; // the address of its server
};

} // namespace pw
