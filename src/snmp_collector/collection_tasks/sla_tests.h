#pragma once

#include "common/result_codes.h"
#include "snmp_collector/collection_tasks/step_list.h"

// SLA collections read the results of tests that run on devices. Both ends of a test are collections, on two NEs. The
// one at the far end is only used to create the test. The collections of a resource can share a test.

bool isDestination(const _stPMCollectionInfo&); // whether it is at the far end

// Creates the tests of new collections, and removes those at the far end from the list: they are neither stored nor
// polled. Returns how many there were.
std::size_t activateTests(StepList&);

// Deletes the tests of new collections that failed in a later step, unless others use them.
void deleteSLACollectionOnFailure(const CollectionList&);

// The same for deleted collections. If the test of a data collection can't be deleted, the collection is kept, together
// with its threshold collection.
Result deleteSLACollections(const CollectionList&, CollectionList& failed);

// Starts or stops tests, unless other collections use them.
Result updateSLACollectionStatus(const CollectionList&, CollectionList& failed, EnCollectionStatus);

// Sets the parameters in the records on the tests, and restarts them. rc::TestsNotChanged: this failed for some.
Result changeTestParameters(const CollectionList&, CollectionList& failed);
