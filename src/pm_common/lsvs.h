#pragma once

#include "common/collection_records.h"
#include "common/result_codes.h"
#include "zarvo_sdk/export.h"

#include <compare>
#include <cstdint>
#include <list>
#include <map>
#include <shared_mutex>
#include <string>

struct StLSVSResInfo {
    uint32_t indiGroupId = 0;
    uint32_t devId = 0;
    std::string resId;
    auto operator<=>(const StLSVSResInfo&) const = default;
};

// The virtual router of a resource. It is appended to the community as "@" + text, or used as the SNMPv3 context. This
// is a copy of its table in memory.
class ZARVO_API CHandleLSVSFeature {
public:
    static CHandleLSVSFeature* Instance();
    uint32_t loadLSVSParamsFromDB();
    Result addLSVSParamsInDB(const CollectionList&, CollectionList& failed);
    Result removeLSVSParamsFromDB(const CollectionList&, CollectionList& failed);
    Result removeLSVSParamsForDelDev(uint32_t neId);
    bool isResHaveLSVSFeatureInMem(const StLSVSResInfo&, std::string& context) const;
    std::string getLSVSFromExtAttr(const std::list<_stExtAttr>&) const; // "" if there is none

private:
    mutable std::shared_mutex m_lock;
    std::map<StLSVSResInfo, std::string> m_contexts;
};
