#pragma once

#include "zarvo_sdk/types.h"

#include <compare>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

// Objects that are written to a device or read from it. The objects of a MIB table are a group, and each group is one
// request.

struct stMibParam { // a row of TDT_IPFPM_SLA_PARAM
    std::string OID, DefaultValue /* the value, once it is filled in or read */, AttrKey, MibObjectName;
    u32 AttrID = 0, MibTableID = 0, VbOrderNum = 1, AttrRole = 0, DataType = 0, IsMultiSetOID = 0;
};
enum EnAttrRole : u32 { kIndex = 2, kRowStatus = 3 }; // all other values: a column
enum EnDataType : u32 {
    kText = 1,
    kInteger = 2,
    kEnumeration = 3,
    kIpAddress = 4,
    kObjectId = 5,
    kMacAddress = 6,
    kGauge = 8,
    kSecret = 10
};

struct stMibParamGroup {
    std::vector<stMibParam> Params;
    int PduSortNum = 0;
    bool IsMultiMibTable = false; // a request may create several rows
    bool isSingleObject = false;  // without rows, even if it is marked as an index
};
using MibGroups = std::vector<stMibParamGroup>;

// The key of the groups: type and version of the device, and the operation.
struct stBaseConfParamQuery {
    u16 usDevTypeID = 0;
    std::string strVersion;
    int iRole = 0, iOperationType = 0, iScenes = 0;
    auto operator<=>(const stBaseConfParamQuery&) const = default;
};
struct stPMParamQuery {
    u16 usDevTypeID = 0;
    std::string strVersion;
    int iScenes = 0, iMonitorType = 0;
    auto operator<=>(const stPMParamQuery&) const = default;
};

// Results from the database, which are cached as long as the process runs. A query never waits for another one.
template <class Query> class MibParamCache {
public:
    using Load = u32 (*)(MibGroups&, const Query&);
    explicit MibParamCache(Load load) : m_load(load) {}

    u32 copy(const Query& query, MibGroups& groups) { // returns the code of the load; an empty result is not cached
        std::shared_ptr<const MibGroups> known = find(query);
        if (!known) {
            auto loaded = std::make_shared<MibGroups>();
            if (const u32 code = m_load(*loaded, query)) return code;
            if (!loaded->empty()) {
                const std::lock_guard lock(m_lock);
                m_known.try_emplace(query, loaded);
            }
            known = std::move(loaded);
        }
        groups = *known;
        return 0;
    }

private:
    std::shared_ptr<const MibGroups> find(const Query& query) {
        const std::lock_guard lock(m_lock);
        const auto found = m_known.find(query);
        return found == m_known.end() ? nullptr : found->second;
    }

    const Load m_load;
    std::mutex m_lock;
    std::map<Query, std::shared_ptr<const MibGroups>> m_known;
};
