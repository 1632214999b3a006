#pragma once

#include "common/collection_records.h"
#include "zarvo_sdk/export.h"

#include <set>

// Commands that name the same collection wait for one another, from the store to the answer. What a thread has claimed
// already it may claim again.
class ZARVO_API CollectionClaim {
public:
    explicit CollectionClaim(const CollectionList&);
    ~CollectionClaim();
    CollectionClaim(const CollectionClaim&) = delete;

private:
    std::set<structCollectionIndex> m_claimed;
};
