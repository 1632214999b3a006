#pragma once

#include "bulk_engine/operations/adapter_calls.h"

// Updates devices when their collections are due, if this was not possible earlier or if they have lost something.

// Restores what devices have lost in a reset, or missed while they were silent. Devices are skipped while an earlier
// call is still waiting for them.
ZARVO_API void restoreOnDevices(const CollectionList& due);

void tellNewNamesWhenDue(const CollectionList&);     // of their resources
void tellNewTemplatesWhenDue(const CollectionList&); // their templates have changed
// The devices of these tasks may have different adapters now; those will create the tasks again.
void replaceFormerTasksWhenDue(AdapterTaskMap);
