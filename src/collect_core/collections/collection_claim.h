#pragma once

#include "common/collection_records.h"
#include "zarvo_sdk/export.h"

#include <functional>
#include <set>

// Commands that name the same collection wait for one another, from the store to the answer. What a thread has claimed
// already it may claim again.
class ZARVO_API CollectionClaim {
public:
    explicit CollectionClaim(const CollectionList&);
    // Of stored collections, which `read` puts into the list: twice, for a command may be under way with them.
    CollectionClaim(CollectionList&, const std::function<void()>& read);
    ~CollectionClaim();
    CollectionClaim(const CollectionClaim&) = delete;

private:
    void claim(const CollectionList&);

    std::set<structCollectionIndex> m_claimed;
};
