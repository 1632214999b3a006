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

// The collections of this process, and the tasks made of those that one device collects together. Its records are never
// changed: a change is a copy that takes the old one's place. No lock of the records is held over a query, a device or
// the schedule.
class ZARVO_API CCollectTaskInfo {
public:
    using Change = std::function<void(_stPMCollectionInfo&)>;

    static CCollectTaskInfo* getInstance();
    CCollectTaskInfo();
    ~CCollectTaskInfo();

    // Enters collections here and in the schedule. One that is there already stays as it is.
    u32 insertCollectTaskInfoinMem(CollectionList&, CollectionList& failed, _StColOperResponse&, bool bIsPersistent);
    void removeCollections(const CollectionList&);
    // A changed copy takes the record's place, in its task too: another one, when template or period change. What that
    // task cannot be made for stays as it is, and is added to `failed`. The schedule hears of the others.
    void changeCollections(const CollectionList&, const Change&, CollectionList* failed = nullptr);
    // The task has no collections here. `partial`: its device has been told the template, and has only some of it.
    bool changeTask(const StTaskKey&, const std::function<void(stCollectionTask&)>&, std::optional<bool> partial = {});
    bool mayKnowOldTemplate(const StTaskKey&) const;           // its device: it hasn't been told since the start
    u32 addNewPerfIndiForExistingCollectTaskMemory(u32 devId); // the device has another version

    // Keys from file names: template 0 fits any, and when type 0 misses, 1 and 2 are tried.
    bool getCollectTaskByKey(const StTaskKey&, CollectTaskPtr&) const;
    bool getCollectTasksByDevId(u32 devId, CollectTaskSet&) const;
    // Tasks with exactly these collections. Those that measure nothing are left out, but for a deletion: the device may
    // have them, from a template that has changed since.
    void getCollectTask(const CollectionList&, CollectTaskSet&, bool forDeletion = false) const;
    // The same for the store's own records. The tasks are the caller's.
    std::vector<std::shared_ptr<stCollectionTask>> getTasksOfRecords(CollectionList, bool forDeletion = false) const;
    u32 getCollectionByIndex(const structCollectionIndex&, CollectionPtr&) const;
    CollectionList getCollectionsOfDevice(u32 devId) const;
    CollectionList getCollectionsOfResource(const std::string& resId) const;
    std::list<u32> getAllDeviceIds() const;

    bool isMimicPersistent() const { return m_nIsMimicPersistent == 1; } // no collection has a row

private:
    const std::unique_ptr<CollectionStore> m_store;
    const int m_nIsMimicPersistent;
};

// Tasks that nobody keeps: of collections that are not here or are to be changed, and of real-time collections.
ZARVO_API void createCollectTasksFromCollections(const CollectionList&, CollectTaskSet&, CollectionList& failed);
ZARVO_API void createRTPCollectTasks(const CollectionList&, CollectTaskSet&);
