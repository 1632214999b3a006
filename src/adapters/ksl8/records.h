#pragma once

#include "adapter_registry/adapter_interface.h"

namespace ksl8 {

inline constexpr u32 kTwamp = 7500; // the resource type of TWAMP sessions

// Identifies a statistics task on a device. Indicator groups that measure the same type of resources share a task, so
// the group is not part of the key.
struct stK8DevInfoKey {
    u32 ulDevID = 0, ulGranularity = 0; // its period on the device, in minutes
    u32 ulCollectionType = 0;           // the resource type
    u32 ulTmplID = 0;                   // task type of QLT5400 devices, or threshold template; 0: neither
    u32 ulIndiGrpID = 0;                // the group for which the task was created
    auto key() const { return std::tie(ulDevID, ulGranularity, ulCollectionType, ulTmplID); }
    friend bool operator==(const stK8DevInfoKey& a, const stK8DevInfoKey& b) { return a.key() == b.key(); }
    friend auto operator<=>(const stK8DevInfoKey& a, const stK8DevInfoKey& b) { return a.key() <=> b.key(); }
};

using K8Resource = std::pair<int, std::string>; // main type and id
inline K8Resource resourceOf(const _stPMCollectionInfo& collection) {
    return {collection.oPMRes.nMainType, collection.oPMRes.strResID};
}

// The SNMP results that the adapter distinguishes.
enum DeviceResult : int { kDone = 0, kRefused = 5, kStandsAlready = 12 };

enum class EnThresholdChange { Values = 2, Add = 3, Delete = 4 };

// Collections that could not be set up, with the device's result for their resource; empty: the whole task failed.
using FailedCollections = std::map<CollectionPtr, std::optional<int>>;
inline void addFailed(FailedCollections& failed, const CollectionList& collections, std::optional<int> result = {}) {
    for (const CollectionPtr& collection : collections) failed.emplace(collection, result); // the first result is kept
}
void FillErrorCollecionToIndex(const FailedCollections&, CollectionErrorSet&); // reports them to the caller

} // namespace ksl8
