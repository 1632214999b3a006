#pragma once

#include "adapter_registry/adapter_interface.h"

// The adapter's collections, by device and indicator group. Suspended collections are kept, but marked as inactive. A
// device is kept after its last collection was deleted. A thread needs the device's turn to change them.
namespace pw::CPWOAMTaskMgr {

u32 initOAMTask(); // replaces them with the stored ones

// Activates them; collections that only the remote PM system runs are skipped.
void addCollectionTask(const stCollectionTask&);
void deleteCollectionTask(const stCollectionTask&); // marks them as inactive
void forgetCollectionTask(const stCollectionTask&); // deletes them, so that the same ones can be created again
bool GetCollectionTask(const stCollectionTask&);    // whether its first collection exists, active or not

std::vector<stCollectionTask> getCollectTasks(u32 devId); // with their active collections, shortest period first

// Moves tasks of unknown devices from the set to `unknown`.
void separateUnknownCollectTasks(CollectTaskSet&, CollectTaskSet& unknown);

// Gets the active collection of a resource, and its task with the group's indicators. Group 0: any. rc::Failed: none.
u32 getCollectTaskByResource(u32 devId, const std::string& resId, u32 indiGrpId, CollectTaskPtr&, CollectionPtr&);

// The service OAM measurements of a template: measure and end types.
bool getMeasureTypeEndTypeMap(u32 tmplId, std::vector<std::pair<int, int>>&);
void updateMeasureTypeEndTypeOfCollectTasks(); // reads them from the database

} // namespace pw::CPWOAMTaskMgr
