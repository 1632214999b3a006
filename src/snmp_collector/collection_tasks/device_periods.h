#pragma once

#include "common/collection_records.h"

// Some groups have their period set on the device as well, through the NE's manager.

// Sets the periods of new collections. 0x39000219: some could not be set.
u32 checkforMendingCollection(const CollectionList&, CollectionList& failed);

// Clears those of collections that go.
u32 checkforClearingMendingCollection(const CollectionList&, CollectionList& failed);
