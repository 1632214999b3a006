#pragma once

#include "adapter_registry/adapter_interface.h"

// The collections that the adapter serves, by device and indicator group. One that is suspended stays, but counts as
// off. A device stays known when its last collection goes.
namespace pw::CPWOAMTaskMgr {

u32 initOAMTask(); // those that are stored, in place of what was known

void addCollectionTask(const stCollectionTask&);    // on; collections for the remote PM system are left out
void deleteCollectionTask(const stCollectionTask&); // off
void forgetCollectionTask(const stCollectionTask&); // gone: the same ones may be created anew
bool GetCollectionTask(const stCollectionTask&);    // whether its first collection is there, on or off

std::vector<stCollectionTask> getCollectTasks(u32 devId); // with the collections that are on

// Takes tasks of unknown devices out of the set.
void separateUnknownCollectTasks(CollectTaskSet&, CollectTaskSet& unknown);

// The collection of a resource that is on, and its task with the group's indicators. Group 0: any. 0x39000003: none.
u32 getCollectTaskByResource(u32 devId, const std::string& resId, u32 indiGrpId, CollectTaskPtr&, CollectionPtr&);

// What the service OAM of a template measures: measure and end type.
bool getMeasureTypeEndTypeMap(u32 tmplId, std::vector<std::pair<int, int>>&);
void updateMeasureTypeEndTypeOfCollectTasks(); // from the database

} // namespace pw::CPWOAMTaskMgr
