#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"

struct structBulkDevTypeAttr;

// What a collect task consists of beside its collections.

// A new task for the collections of a key. `partial`: its device has only some of the template's indicators. With
// bIsPersistent a group that the device does not support gives a task without indicators.
u32 makeCollectTask(const _stPMCollectionInfo&, bool bIsPersistent, stCollectionTask&, bool& partial);

u32 setFTPConfForCollectTask(stCollectionTask&);
u32 prepareCollectTaskInfo(stCollectionTask&, const _stPMCollectionInfo&, bool& partial, bool bIsPersistent);
u32 updateRoleBasedAttributes(u32 tmplId, stCollectionTask&); // and its Y.1731 formulas

// The device as the indicator queries know it, and what its type says about the task's group: null for nothing.
struct TaskDevice {
    _stDevVersion version;
    const structBulkDevTypeAttr* attributes = nullptr;
};
u32 findTaskDevice(const stCollectionTask&, TaskDevice&);
