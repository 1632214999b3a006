#pragma once

#include "common/result_codes.h"
#include "snmp_collector/collection_tasks/step_list.h"

// SLA collections read tests that run on devices. Both ends of a test are collections, on two NEs; the far one serves
// only to set it up. The collections of a resource can share a test.

bool isDestination(const _stPMCollectionInfo&); // a far end

// Has the tests of new collections set up, and takes out the far ends: they are neither stored nor polled. Answers how
// many there were.
std::size_t activateTests(StepList&);

// Takes down the tests of new collections that failed a later step, unless others use them.
void deleteSLACollectionOnFailure(const CollectionList&);

// The same for collections that are deleted. A data collection whose test cannot be taken down stays, and its threshold
// collection with it.
Result deleteSLACollections(const CollectionList&, CollectionList& failed);

// Starts or stops tests, unless they serve others.
Result updateSLACollectionStatus(const CollectionList&, CollectionList& failed, EnCollectionStatus);

// Gives tests the parameters of the records, and starts them again. 0x39000A0C: some could not be changed.
Result changeTestParameters(const CollectionList&, CollectionList& failed);
