#pragma once

#include "common/collection_records.h"
#include "zarvo_sdk/export.h"

#include <functional>
#include <set>

// Commands that name the same collection wait for one another, from the change of the store until the answer. A thread
// may claim a collection again that it has already claimed.
class ZARVO_API CollectionClaim {
public:
    explicit CollectionClaim(const CollectionList&);
    // Claims stored collections. `read` puts them into the list and is called twice, because another command may change
    // them while this one waits.
    CollectionClaim(CollectionList&, const std::function<void()>& read);
    ~CollectionClaim();
    CollectionClaim(const CollectionClaim&) = delete;

private:
    void claim(const CollectionList&);

    std::set<structCollectionIndex> m_claimed;
};
