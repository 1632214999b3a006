#include "collect_core/collections/collection_claim.h"

#include <algorithm>
#include <condition_variable>
#include <map>
#include <mutex>
#include <thread>

namespace {

std::mutex claimsLock;
std::condition_variable claimsFreed;
std::map<structCollectionIndex, std::thread::id> claims;

} // namespace

CollectionClaim::CollectionClaim(const CollectionList& collections) { claim(collections); }

CollectionClaim::CollectionClaim(CollectionList& collections, const std::function<void()>& read) {
    read();
    claim(collections);
    read();
}

void CollectionClaim::claim(const CollectionList& collections) {
    for (const CollectionPtr& collection : collections) m_claimed.insert(withoutInstance(collection->oCollectionIndex));
    const auto self = std::this_thread::get_id();
    std::unique_lock lock(claimsLock);
    std::erase_if(m_claimed, [&](const auto& index) {
        const auto claim = claims.find(index);
        return claim != claims.end() && claim->second == self;
    });
    // All or none, so that two commands can't wait for each other.
    claimsFreed.wait(lock, [&] {
        return std::ranges::none_of(m_claimed, [](const auto& index) { return claims.contains(index); });
    });
    for (const structCollectionIndex& index : m_claimed) claims.emplace(index, self);
}

CollectionClaim::~CollectionClaim() {
    {
        const std::lock_guard lock(claimsLock);
        for (const structCollectionIndex& index : m_claimed) claims.erase(index);
    }
    claimsFreed.notify_all();
}
