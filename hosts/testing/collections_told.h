#pragma once

#include "common/collection_records.h"

#include <set>
#include <string>

// Asked by a test, nothing -> AsnResDNList: what a collector has in memory, a line each.
inline constexpr u32 kTellCollections = 0x7E57;

// What the collector's program for tests gives for that.
std::multiset<std::string> inMemory();

std::string describe(const _stPMCollectionInfo&, u32 templateId,
                     EnCollectionStatus); // its line begins with the resource
