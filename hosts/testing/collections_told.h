#pragma once

#include "common/collection_records.h"

#include <set>
#include <string>

// Command of a test, without a body. The answer is an AsnResDNList with a line for each collection in memory.
inline constexpr u32 kTellCollections = 0x7E57;

std::multiset<std::string> inMemory(); // these lines; each test version of a collector defines it

// Returns the line of a collection, which begins with its resource.
std::string describe(const _stPMCollectionInfo&, u32 templateId, EnCollectionStatus);
