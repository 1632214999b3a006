#pragma once

#include "adapter_registry/row_users.h"
#include "adapters/ksl8/database.h"
#include "adapters/ksl8/device_access.h"
#include "common/cache.h"

namespace ksl8 {

class CKSL8FtpMibTable;

using ResourceUsers = RowUsers<K8Resource>; // without the MIB index, which may change

enum class EnXftpOperation : u32 { Add = 1, Update = 2, Remove = 3 };

// The statistics tasks on the devices, which collections use them, and where the devices upload their files. A request
// must have the device's turn from when it first reads the device's tasks until its end.
class CKSL8DevInfoMgmt {
public:
    explicit CKSL8DevInfoMgmt(CKSL8DBInterface& database) : m_database(database) {}
    u32 init(); // reads the tables; repeated after a failure

    CKSL8DBInterface& database() { return m_database; }
    ResourceUsers& users() { return m_users; }

    using Tasks = std::map<stK8DevInfoKey, std::string>; // with their names on the device
    u32 keyOf(const stCollectionTask&, stK8DevInfoKey&); // the task that its resources should have
    // Those that may have them, because templates can change the task type.
    u32 tasksOf(const stCollectionTask&, Tasks&);
    std::string getTaskIndex(const stK8DevInfoKey&) const; // the task's name on the device; "": there is none
    void UpdtTaskInfo(const stK8DevInfoKey&, const std::string& taskIndex);
    void remove(const stK8DevInfoKey&);

    std::string getTDTNameByDevID(u32 devId); // the category of the device type

    // ---- on the device

    // Returns the task's name on the device, or "". `result`: kDone, or kStandsAlready, which is equivalent; otherwise
    // kRefused or a time-out.
    std::string CreateTaskOnDevice(const K8Device&, const stK8DevInfoKey&, u32 templateId, int& result,
                                   u32 realTimeId = 0);
    Result deleteTaskInfoOnDevice(const K8Device&, const std::string& taskIndex);
    // Where it uploads its files. Add only writes what is missing on the device.
    Result handleXftpParaOnDevice(const K8Device&, const _StxFtpConfigInfo&, EnXftpOperation);
    void forgetUploadServer(u32 devId);                                         // the next Add writes it again
    bool hasOldUploadServer(u32 devId, const _StxFtpConfigInfo& present) const; // its files no longer arrive here

private:
    struct StUploadServer {
        std::string address;
        // When the account's settings changed; null: it was written before the last start.
        refl::CDateTime changed = refl::CDateTime::Null();
        u32 protocol = 0; // depends on the device's version
        bool operator==(const StUploadServer&) const = default;
    };

    u32 getAllTaskInfo();
    u32 getAllTaskToResourceInfo();
    u32 beginKey(const stCollectionTask&, stK8DevInfoKey&); // everything except the task type
    u32 getAllUploadServers();
    StUploadServer uploadServerOf(u32 devId) const;
    bool isPMServerVpnTypeChanged(int vpnType); // since the last call; also true for the first one
    Result removeUpload(CKSL8FtpMibTable&, u32 devId, const std::string& address);
    Result addUpload(CKSL8FtpMibTable&, const _StxFtpConfigInfo&, const std::string& directory, int vpnType);

    CKSL8DBInterface& m_database;
    ResourceUsers m_users;
    Cache<u16, std::string> m_tdtNames;

    mutable std::shared_mutex m_lock;
    Tasks m_tasks;

    mutable std::mutex m_xftpLock;
    std::map<u32, StUploadServer> m_uploadServers; // the one that is set on each device
    std::optional<int> m_vpnType;
};

} // namespace ksl8
