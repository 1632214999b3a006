#pragma once

#include "common/collection_records.h"

// The period of some groups must also be set on the device, through the NE's manager.

// Sets the periods of new collections. rc::PeriodNotSet: this failed for some.
u32 checkforMendingCollection(const CollectionList&, CollectionList& failed);

// Clears the periods of deleted collections.
u32 checkforClearingMendingCollection(const CollectionList&, CollectionList& failed);
