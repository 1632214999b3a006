#pragma once

#include "bulk_engine/operations/adapter_calls.h"

// Updates devices when their collections are due, if this was not possible earlier or if they have lost something.

// Restores what devices have lost in a reset, or missed while they were silent. Devices are skipped while an earlier
// call is still waiting for them.
ZARVO_API void restoreOnDevices(const CollectionList& due);

void tellNewNamesWhenDue(const CollectionList&);     // of their resources
void tellNewTemplatesWhenDue(const CollectionList&); // their templates have changed
// The devices of these tasks may have different adapters now, or were silent when the tasks changed.
void replaceFormerTasksWhenDue(AdapterTaskMap);
// Does this now, before the device's tasks change again. False: it still has the former ones. evenIfSilent: before a
// deletion, the adapter decides whether it forgets the tasks of a silent device.
bool replaceFormerTasks(u32 devId, bool evenIfSilent = false);
