#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"

struct structBulkDevTypeAttr;

// The parts of a collect task other than its collections.

// Creates a task for the key of a collection. `partial`: the device supports only some of the template's indicators. If
// bIsPersistent is set and the device doesn't support the group, the task has no indicators.
u32 makeCollectTask(const _stPMCollectionInfo&, bool bIsPersistent, stCollectionTask&, bool& partial);

u32 setFTPConfForCollectTask(stCollectionTask&);
u32 prepareCollectTaskInfo(stCollectionTask&, const _stPMCollectionInfo&, bool& partial, bool bIsPersistent);
u32 updateRoleBasedAttributes(u32 tmplId, stCollectionTask&); // also sets its Y.1731 formulas

// The device in the form that indicator queries need, and the attributes of its type for the task's group, if there are
// any.
struct TaskDevice {
    _stDevVersion version;
    const structBulkDevTypeAttr* attributes = nullptr;
};
u32 findTaskDevice(const stCollectionTask&, TaskDevice&);
