#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

#include <functional>

struct StTaskKey {
    u32 nDevId = 0, nIndiGrpID = 0, nGranularity = 0;
    EnCollectionType enCollType = EnCollectionType::Data;
    u32 nTmplID = 0;
    bool operator==(const StTaskKey&) const = default;
};

// The collections of this process, and the tasks made of those that one device collects together. Its records are never
// changed: a change is a copy that takes the old one's place. No lock is held over a query, a device or the schedule.
class ZARVO_API CCollectTaskInfo {
public:
    static CCollectTaskInfo* getInstance();

    // Enters collections here and in the schedule. One that is there already stays as it is.
    u32 insertCollectTaskInfoinMem(CollectionList&, CollectionList& failed, _StColOperResponse&, bool bIsPersistent);
    void removeCollections(const CollectionList&);

    // Keys from file names: template 0 fits any, and when type 0 misses, 1 and 2 are tried.
    bool getCollectTaskByKey(const StTaskKey&, CollectTaskPtr&) const;
    void getCollectTask(const CollectionList&, CollectTaskSet&) const; // tasks with exactly these collections
    u32 getCollectionByIndex(const structCollectionIndex&, CollectionPtr&) const;
    CollectionList getCollectionsOfDevice(u32 devId) const;
    CollectionList getCollectionsOfResource(const std::string& resId) const;

    // A changed copy takes the record's place, in its task too. The schedule hears of it after the lock.
    void changeCollections(const CollectionList&, const std::function<void(_stPMCollectionInfo&)>&);
    bool changeTask(const StTaskKey&, const std::function<void(stCollectionTask&)>&);
};
