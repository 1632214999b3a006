#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

#include <functional>
#include <memory>
#include <optional>

struct StTaskKey {
    u32 nDevId = 0, nIndiGrpID = 0, nGranularity = 0;
    EnCollectionType enCollType = EnCollectionType::Data;
    u32 nTmplID = 0;
    bool operator==(const StTaskKey&) const = default;
};
ZARVO_API StTaskKey taskKeyOf(const _stPMCollectionInfo&);

struct CollectionStore;
struct PreparedTasks;

// The collections of this process, and their tasks. A task contains the collections that a device collects together.
// Records never change: a change replaces a record with a copy. The lock of the records is never held during a query, a
// request to a device or a call to the schedule.
class ZARVO_API CCollectTaskInfo {
public:
    using Change = std::function<void(_stPMCollectionInfo&)>;

    static CCollectTaskInfo* getInstance();
    CCollectTaskInfo();
    ~CCollectTaskInfo();

    // Adds collections here and to the schedule. Existing ones are left unchanged. Returns the last error.
    u32 insertCollectTaskInfoinMem(const CollectionList&, CollectionErrorSet&, bool bIsPersistent);
    void removeCollections(const CollectionList&);
    // Replaces records by changed copies, also in their tasks and in the schedule. If the template or period changes,
    // they move to another of these tasks.
    void changeCollections(const CollectionList&, const Change&, const PreparedTasks* = nullptr);
    // Returns the tasks that collections need: stored ones, and new ones that are created from the database. `anew`:
    // creates all of them, because devices may support something else by now.
    PreparedTasks prepareTasks(const CollectionList&, bool bIsPersistent = false, bool anew = false) const;
    // The task must not contain collections. `partial`: the device knows the template, but supports only part of it.
    bool changeTask(const StTaskKey&, const std::function<void(stCollectionTask&)>&, std::optional<bool> partial = {});
    bool mayKnowOldTemplate(const StTaskKey&) const;           // true: the device may have missed a change of it
    u32 addNewPerfIndiForExistingCollectTaskMemory(u32 devId); // after the device's version has changed

    // Finds tasks by keys from file names. Template 0 matches any; if type 0 isn't found, 1 and 2 are tried.
    bool getCollectTaskByKey(const StTaskKey&, CollectTaskPtr&) const;
    bool getCollectTasksByDevId(u32 devId, CollectTaskSet&) const;
    // Gets tasks with exactly these collections. Tasks that measure nothing are skipped unless `alsoEmpty` is set, for
    // changes and deletions: the device may still have them, if their template has changed since.
    void getCollectTask(const CollectionList&, CollectTaskSet&, bool alsoEmpty = false) const;
    // The same for the records in the store. The caller may change the tasks.
    std::vector<std::shared_ptr<stCollectionTask>> getTasksOfRecords(CollectionList, bool alsoEmpty = false) const;
    u32 getCollectionByIndex(const structCollectionIndex&, CollectionPtr&) const;
    CollectionList getCollectionsOfDevice(u32 devId) const;
    CollectionList getCollectionsOfResource(const std::string& resId) const;
    std::list<u32> getAllDeviceIds() const;

    bool isMimicPersistent() const { return m_nIsMimicPersistent == 1; } // collections have no rows

private:
    const std::unique_ptr<CollectionStore> m_store;
    const int m_nIsMimicPersistent;
};

// Adds the collections of the remote PM system to the store for a while, so that their tasks are found.
class ZARVO_API ExportedCollections {
public:
    explicit ExportedCollections(const CollectionList&);
    ~ExportedCollections();
    ExportedCollections(const ExportedCollections&) = delete;

private:
    CollectionList m_exported;
};

// Creates tasks that are not stored: for collections that are not in the store or will be changed, and for real-time
// collections.
ZARVO_API void createCollectTasksFromCollections(const CollectionList&, CollectTaskSet&, CollectionList& failed);
ZARVO_API void createRTPCollectTasks(const CollectionList&, CollectTaskSet&);
