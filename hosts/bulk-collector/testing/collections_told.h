#pragma once

#include "messages/topology.h"
#include "zarvo_sdk/types.h"

// Asked by a test, nothing -> AsnResDNList: the collections and tasks that a collector has in memory, a line each.
inline constexpr u32 kTellCollections = 0x7E57;
