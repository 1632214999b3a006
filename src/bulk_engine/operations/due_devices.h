#pragma once

#include "bulk_engine/operations/adapter_calls.h"

// What devices are told when their collections are due, since they could not be told before, or have lost it.

// They get again what they have lost in a reset, or missed while they were silent. A device that still keeps an earlier
// call waiting is left out.
ZARVO_API void restoreOnDevices(const CollectionList& due);

void tellNewNamesWhenDue(const CollectionList&);     // of their resources
void tellNewTemplatesWhenDue(const CollectionList&); // theirs have changed
// The devices of these tasks may have other adapters now, which set them up.
void replaceFormerTasksWhenDue(AdapterTaskMap);
