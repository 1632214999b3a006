/*
 * Keeps the tasks on devices in line with the collections that use them, and has devices upload
 * their newest files. Task names, the users of each task and the upload settings are held in
 * memory; init loads the names, users and server addresses from the database. A task is created
 * for its first user and removed with its last one, and a request for files also restores what a
 * device has lost. m_lock guards the maps of names and upload settings and is never held during
 * SNMP or database calls.
 */
#include "adapters/pw/device_tasks.h"

#include "adapter_registry/adapter_services.h"
#include "adapters/pw/CGetFileStrategy.h"
#include "adapters/pw/found_resources.h"
#include "adapters/pw/history_files.h"
#include "adapters/pw/oam_tasks.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"
#include "pm_common/snmp_requests.h"

namespace pw {

using namespace bulk_statistics;

namespace {

constexpr const char* kLogin = "ftproot/"; // the devices' name for the account's home directory

PwResKey resourceOf(const _stPMCollectionInfo& collection) {
    return {static_cast<u32>(collection.oPMRes.nMainType), collection.oPMRes.strResID};
}

u32 periodOf(const std::string& name) { // 0: the name doesn't contain a period
    const auto mark = name.find("_g");
    // In "n10123_g15_y1731_0" the mark is at 6, so reading starts at 8 and stops at the next
    // underscore, which gives 15.
    return mark != name.npos ? static_cast<u32>(std::strtoul(name.c_str() + mark + 2, nullptr, 10)) : 0;
}

bool isValid(const stCollectionTask& task) {
    if (task.ulDevID != 0 && task.ulGranularity != 0) return true;
    LogProcess::Warn("Device Key is not valid");
    return false;
}

} // namespace

CPWDevInfoMgmt& CPWDevInfoMgmt::getInstance() {
    // Whether the device's tasks are discovered is decided once here and holds for the life of the
    // process.
    static auto& instance = *new CPWDevInfoMgmt(CBulkPWStaticInfo::isSupportDiscoverAll());
    return instance;
}

u32 CPWDevInfoMgmt::init() {
    std::map<stPWTaskNameKey, std::string> names;
    std::map<u32, std::string> uploadServers;
    if (const u32 code = CPWDBInterface::getAllTaskInfo(names, uploadServers)) return code;
    if (const u32 code = CPWDBInterface::getAllTaskToResourceInfo(m_users)) return code;
    // The lock is taken only after the queries, so readers don't wait for the database. If a query
    // fails, the names and addresses in memory stay as they were.
    const std::lock_guard lock(m_lock);
    m_mapDevTaskName = std::move(names);
    m_uploadServers = std::move(uploadServers);
    return rc::Ok;
}

std::string CPWDevInfoMgmt::getDeviceTaskName(const stPWTaskNameKey& key) const {
    const std::shared_lock lock(m_lock);
    const auto found = m_mapDevTaskName.find(key);
    // Returns a copy, because the entry may change as soon as the lock is released. An empty name
    // means that no task is known.
    return found != m_mapDevTaskName.end() ? found->second : std::string();
}

void CPWDevInfoMgmt::UpdtDevTaskName(EnTaskOperType operation, const stPWTaskNameKey& key, const std::string& name) {
    const std::lock_guard lock(m_lock);
    if (operation == EnTaskOperType::Delete) {
        // The address in m_uploadServers is kept on purpose: setXFtpInfoToDevice needs it later to
        // remove the old server from the device.
        m_mapDevTaskName.erase(key);
        m_uploadSettings.erase(key.ulDevID); // it may be reset or replaced before it gets another task
    } else
        m_mapDevTaskName[key] = name;
}

Result CPWDevInfoMgmt::UpdtDevTaskInfo(EnTaskOperType operation, const stPWDevCollectKey& key, bool isEVPN) {
    // The database is changed first. If that fails, the name in memory still matches it.
    const u32 code = operation == EnTaskOperType::Add ? CPWDBInterface::insertTaskInfo(key)
                                                      : CPWDBInterface::deleteTaskInfo(key.ulDevID, key.strTaskIndex);
    if (code != rc::Ok) return failure(code, "Failed to update Task Info");
    UpdtDevTaskName(operation, {key.ulDevID, isEVPN}, key.strTaskIndex);
    return rc::Ok;
}

Result CPWDevInfoMgmt::UpdtResourceInfo(EnTaskOperType operation, const stCollectionTask& task,
                                        const std::string& name) {
    const u32 devId = task.ulDevID;
    if (operation == EnTaskOperType::Delete) {
        std::vector<PwResKey> unused;
        for (const CollectionPtr& collection : task.lstCollection) {
            // This must be asked before the user is removed. If two collections with different
            // users measure the same resource, deleting the first returns nothing, and only
            // deleting the second returns the resource, whose row can then go.
            const auto last = m_users.usedOnlyBy(userOf(*collection), devId, name, {resourceOf(*collection)});
            unused.insert(unused.end(), last.begin(), last.end());
            m_users.remove(userOf(*collection), devId, name, {resourceOf(*collection)});
        }
        CPWDBInterface::deleteTaskResourceInfoFrmDB(devId, name, unused);
        return rc::Ok;
    }
    std::vector<PwResKey> resources;
    for (const CollectionPtr& collection : task.lstCollection) resources.push_back(resourceOf(*collection));
    // Only resources that the task doesn't have yet are written, since another user may have
    // stored the rest.
    const auto missing = m_users.missing(devId, name, resources);
    if (const u32 code = CPWDBInterface::insertTaskResourceInfoToDB(devId, name, missing, task.enCollType))
        return failure(code, "Failed to update Resource Info");
    // The users are added only after the rows are stored, so a failed insert leaves no users that
    // the database doesn't know.
    for (const CollectionPtr& collection : task.lstCollection)
        m_users.add(userOf(*collection), devId, name, {resourceOf(*collection)});
    return rc::Ok;
}

// Prepares the session and device for SNMP. A device without a target is accepted if it is behind
// an NE channel.
u32 CPWDevInfoMgmt::reach(u32 devId, Reached& at) {
    if (at.status != 0) return failure(rc::Failed, "Error in getting Snmp Engine SNMP++ Session Creation Failed");
    if (const u32 code = CDeviceAdapterProvidedUtil::findDevice(devId, at.device, true)) return code;
    return at.device->pTarget || CPMSCommonFunctions::isBehindNeChannel(*at.device)
               ? u32{rc::Ok}
               : failure(rc::MissingRecord, "Fail to get device info DevID = " + std::to_string(devId));
}

// Makes sure that the device has a task of this kind and then registers the collections as its
// users. If the known task already has users, it is taken to exist and the device isn't contacted.
Result CPWDevInfoMgmt::createTaskOnDevice(const stCollectionTask& task, bool isEVPN) {
    if (!isValid(task)) return rc::Failed;
    const stPWTaskNameKey key{task.ulDevID, isEVPN};
    const std::string known = getDeviceTaskName(key);
    std::string name = known;
    // There is none, or the device may have lost it.
    if (m_users.groups(task.ulDevID, known).empty()) {
        Reached at;
        if (const u32 code = reach(task.ulDevID, at)) return code;
        CPWDevTaskMgmt table(at.session, at.device);
        // The name goes in as the known one, or empty, and may come back different.
        u32 code = table.addTaskInfoOnDevice(task.ulGranularity, isEVPN, m_discoversAll, name);
        // When the name has changed, the old row has to go. Otherwise the device would have two
        // rows of the same kind, and after a restart getAllTaskInfo would keep whichever came
        // first.
        if (code == rc::Ok && !known.empty() && known != name)
            code = UpdtDevTaskInfo(EnTaskOperType::Delete, {.ulDevID = task.ulDevID, .strTaskIndex = known}, isEVPN);
        if (code == rc::Ok)
            code = UpdtDevTaskInfo(EnTaskOperType::Add, {task.ulDevID, task.ulGranularity, task.ulIndiGroupID, name},
                                   isEVPN);
        if (code != rc::Ok) {
            // A task that couldn't be recorded is taken back from the device. With m_discoversAll,
            // tasks on devices are left alone, as in removeTask.
            if (!m_discoversAll) table.deleteTaskInfoOnDevice(name, isEVPN);
            return failure(code, "Failed to Create Task On Device, ulDevID:" + std::to_string(task.ulDevID));
        }
    }
    const u32 code = UpdtResourceInfo(EnTaskOperType::Add, task, name);
    // If the resources can't be stored and nobody else uses the task, it is removed again. The
    // caller still gets the first error.
    if (code != rc::Ok && m_users.groups(task.ulDevID, name).empty() && removeTask(key, name) != rc::Ok)
        LogProcess::Warn("An unused task remains on the device: " + name);
    return code;
}

// Goes through the collection tasks recorded for the device. A group that fails is logged and
// skipped, but after a timeout the loop ends, because the other groups would have to wait for the
// same device.
void CPWDevInfoMgmt::createMissingTasks(u32 devId) {
    for (const stCollectionTask& task : CPWOAMTaskMgr::getCollectTasks(devId)) {
        bool isEVPN = false;
        u32 code = CPWDBInterface::GetTestPathTypeByIndiGrpID(task.ulIndiGroupID, isEVPN);
        if (code == rc::Ok) code = createTaskOnDevice(task, isEVPN);
        if (code == rc::Ok) continue;
        LogProcess::Warn("Indicator group " + std::to_string(task.ulIndiGroupID) + " has no task on the device");
        if (code == rc::DeviceTimeout) return;
    }
}

// Takes the collections off the task and removes the task itself once no users are left. If no
// task is known, there is nothing to do and the result is rc::Ok.
Result CPWDevInfoMgmt::deleteTaskOnDevice(const stCollectionTask& task, bool isEVPN, bool isInReach) {
    if (!isValid(task)) return rc::Failed;
    const stPWTaskNameKey key{task.ulDevID, isEVPN};
    const std::string name = getDeviceTaskName(key), devId = std::to_string(task.ulDevID);
    if (name.empty()) {
        LogProcess::Info("taskName empty for dev:" + devId + ", isEVPN:" + (isEVPN ? "true" : "false"));
        return rc::Ok;
    }
    if (const u32 code = UpdtResourceInfo(EnTaskOperType::Delete, task, name)) return code;
    // Other groups or periods may share the task, so it stays until the last of them is gone.
    if (!m_users.groups(task.ulDevID, name).empty()) {
        LogProcess::Info("There still have res for dev - " + devId + ", taskIndex - " + name);
        return rc::Ok;
    }
    const u32 code = removeTask(key, name, isInReach);
    // The users were removed above in order to see whether any remain. As the task still exists,
    // they are added again, and a later deletion can start from the same state.
    if (code != rc::Ok && UpdtResourceInfo(EnTaskOperType::Add, task, name) != rc::Ok) // the collections are kept
        LogProcess::Warn("A task on the device has lost its resources: " + name);
    return code;
}

// The device comes before the database: if it refuses or doesn't answer, the record remains and
// the removal can be repeated. If isInReach is false, only the record is deleted.
Result CPWDevInfoMgmt::removeTask(const stPWTaskNameKey& key, const std::string& name, bool isInReach) {
    if (isInReach && !m_discoversAll) {
        Reached at;
        if (const u32 code = reach(key.ulDevID, at)) return code;
        if (const u32 code = CPWDevTaskMgmt(at.session, at.device).deleteTaskInfoOnDevice(name, key.bIsEVPN))
            return code;
    }
    return UpdtDevTaskInfo(EnTaskOperType::Delete, {.ulDevID = key.ulDevID, .strTaskIndex = name}, key.bIsEVPN);
}

// ---- uploads

// A device that was reset has lost its task and the address of its upload server.
void CPWDevInfoMgmt::restoreTask(const stCollectionTask& task, bool isEVPN, const std::string& name,
                                 CPWDevTaskMgmt& table) {
    bool isThere = true;
    // A failed check proves nothing, so the task is created again only if the device has answered
    // that it is missing.
    if (!isValid(task) || table.checkIfY1731Task(name, isEVPN, isThere) != rc::Ok || isThere) return;
    LogProcess::Warn("The device has lost its task, which is created again: " + name);
    // The period in the name comes first, because the task may have been created for a collection
    // with another period than this one. For a name with "_g15" the task gets 15 again.
    const u32 period = periodOf(name);
    table.createTask(name, period != 0 ? period : task.ulGranularity, isEVPN);
    const std::lock_guard times(m_lock);
    // getFilesFromDevice sets the account after it has the files. Without this entry it sends the
    // account again instead of assuming that the device still has it.
    m_uploadSettings.erase(task.ulDevID);
}

// Gets the files for each type of task that the groups in the request use.
u32 CPWDevInfoMgmt::newestFiles(const stFileInfo& request, CPWDevTaskMgmt& table, std::vector<StFile>& files) {
    constexpr u32 none = 2;
    const u32 devId = request.lstCollectTask.front()->ulDevID;
    // A set, so each kind is requested once however many groups use it. Two normal groups and one
    // EVPN group give two files, the normal one first.
    std::set<bool> kinds;
    for (const CollectTaskPtr& task : request.lstCollectTask) {
        const auto isUserOf = [&](bool isEVPN) {
            return m_users.groups(devId, getDeviceTaskName({devId, isEVPN})).contains(task->ulIndiGroupID);
        };
        // EVPN is checked first, so a group that uses both tasks counts as EVPN.
        bool isEVPN = isUserOf(true);
        if (!isEVPN && !isUserOf(false)) // only then, because the database may be unavailable
            if (const u32 code = CPWDBInterface::GetTestPathTypeByIndiGrpID(task->ulIndiGroupID, isEVPN)) return code;
        kinds.insert(isEVPN);
    }
    u32 result = rc::Ok;
    for (const bool isEVPN : kinds) {
        StFile file{.task = getDeviceTaskName({devId, isEVPN})};
        // With m_discoversAll the device itself is asked for the name. Otherwise the missing tasks
        // are created first, and the name is then read again.
        if (file.task.empty() && m_discoversAll) {
            file.task = table.getY1731TaskNameFrmDev(isEVPN);
        } else if (file.task.empty()) {
            createMissingTasks(devId);
            file.task = getDeviceTaskName({devId, isEVPN});
        }
        const u32 code = table.getCurFileIndex(file);
        // The task is checked even if there is an index, but not after other errors. restoreTask
        // doesn't change this request's result, so files of the new task come with a later one.
        if ((code == rc::Ok || code == none) && !file.task.empty() && !m_discoversAll)
            restoreTask(*request.lstCollectTask.front(), isEVPN, file.task, table);
        // A timeout ends the request at once, even if a file of the other kind was already found.
        if (code == rc::DeviceTimeout) return failure(code, "No answer from DevID = " + std::to_string(devId));
        if (code != rc::Ok)
            result = failure(code, "Failed to get index for file DevID = " + std::to_string(devId));
        else if (const u32 unnamed = table.getFileName(file))
            result = failure(unnamed, "Failed to get filename information DevID = " + std::to_string(devId));
        else if (!isFileName(file.name))
            result = failure(rc::PathRefused, "The device returned a path instead of a file name: " + file.name);
        else
            files.push_back(std::move(file));
    }
    // One kind of file is enough for success. If there is none, the last error is returned, so
    // rc::Ok means that the list isn't empty.
    return files.empty() ? result : u32{rc::Ok};
}

// The order matters: the files must be known, the device must have the account, and the folder
// must exist before the device is told to upload.
Result CPWDevInfoMgmt::getFilesFromDevice(stFileInfo& request) {
    if (request.lstCollectTask.empty()) return failure(rc::Failed, "List of collect task is empty , returning !!!!");
    const stCollectionTask& task = *request.lstCollectTask.front();
    const DeviceTurn turn(task.ulDevID); // otherwise this could create a task that is being deleted
    Reached at;
    if (const u32 code = reach(task.ulDevID, at)) return code;
    CPWDevTaskMgmt table(at.session, at.device);
    std::vector<StFile> files;
    if (const u32 code = newestFiles(request, table, files)) return code;
    if (const u32 code = handleXftpParaOnDevice(task, Upload::Set))
        return failure(code, "Failed to set FTP Params for DevID = " + std::to_string(task.ulDevID));
    const std::string folder = uploadFolder("Y1731", task.ulDevID);
    if (const u32 code = makeUploadFolder(task.oXFtpConfig, folder)) return code;
    // Only the first file's name is returned in the request, though all the files are uploaded.
    // The list can't be empty here, because newestFiles would have failed.
    request.strFilePath = files.front().name;
    const u32 code = CPWFtpMibTable(at.session, at.device).setDestinationFile(files, task.oXFtpConfig.strServerIP);
    if (code == rc::Ok) return code;
    const std::lock_guard lock(m_lock);
    m_uploadSettings.erase(task.ulDevID); // the device may have lost the account, so it is set again
    return failure(code, "Failed to get file DevID = " + std::to_string(task.ulDevID));
}

Result CPWDevInfoMgmt::handleXftpParaOnDevice(const stCollectionTask& task, Upload operation) {
    Reached at;
    if (const u32 code = reach(task.ulDevID, at)) return code;
    CPWFtpMibTable table(at.session, at.device);
    // Set skips the device if it was already told the same settings, while the other operation
    // sends them each time.
    return operation == Upload::Set ? setXFtpInfoToDevice(task, table) : modifyXFtpInfoOnDevice(task, table);
}

Result CPWDevInfoMgmt::setXFtpInfoToDevice(const stCollectionTask& task, CPWFtpMibTable& table) {
    const _StxFtpConfigInfo& account = task.oXFtpConfig;
    // An account without a valid update time gets the current time. Stored at 10:00 and compared
    // at 10:15, it differs, so it is sent again.
    const std::pair settings(account.varUpdateTime.isValid() ? account.varUpdateTime : refl::CDateTime::Now(),
                             account.nProtocolType);
    {
        const std::shared_lock lock(m_lock);
        const auto told = m_uploadSettings.find(task.ulDevID);
        const auto server = m_uploadServers.find(task.ulDevID);
        // The server needs no check of its own: both entries are written together below, and only
        // the settings are ever erased. This requires init, which replaces the addresses, to run
        // before any upload.
        if (told != m_uploadSettings.end() && told->second == settings && server->second == account.strServerIP)
            return rc::Ok;
    }
    const std::string folder = uploadFolder("Y1731", task.ulDevID);
    // Adding is tried first and updating second, so this works whether or not the device already
    // has an entry for the account.
    if (table.AddFtpInfoOnDevice(account, kLogin + folder) != rc::Ok) {
        LogProcess::Warn("Add FTP Info on Device failed, now try update");
        if (const u32 code = table.updateFtpParameter(account, kLogin + folder))
            return failure(code, "Update FTP Info failed");
    }
    if (table.AddUploadConfigOnDevice(account) != rc::Ok)
        if (const u32 code = table.UpdateUploadConfigOnDevice(account)) return code;
    std::string old;
    {
        const std::lock_guard lock(m_lock);
        // Remembered only after the device has accepted everything. After a failure above, the
        // next request tries again.
        m_uploadSettings[task.ulDevID] = settings;
        old = std::exchange(m_uploadServers[task.ulDevID], account.strServerIP);
    }
    // The old server is removed last, when the new one is already set up. If this fails, uploads
    // still work, so it is only logged.
    if (!old.empty() && old != account.strServerIP && table.removeServer(old) != rc::Ok) // also deletes its password
        LogProcess::Warn("The device " + std::to_string(task.ulDevID) + " keeps its old upload server " + old);
    if (CPWDBInterface::setUploadServer(task.ulDevID, account.strServerIP) != rc::Ok)
        LogProcess::Warn("The upload server can't be stored. After a restart it could not be deleted on the device");
    return rc::Ok;
}

// Sends the account without comparing or changing the remembered settings. It updates an existing
// entry and never adds one itself.
Result CPWDevInfoMgmt::modifyXFtpInfoOnDevice(const stCollectionTask& task, CPWFtpMibTable& table) {
    return table.updateFtpParameter(task.oXFtpConfig, kLogin + uploadFolder("Y1731", task.ulDevID));
}

} // namespace pw
