#pragma once

#include "adapters/ksl8/indicator_cfg.h"
#include "adapters/ksl8/records.h"
#include "common/resource_list.h"
#include "dbgate/dbgate.h"

#include <boost/functional/hash.hpp>

#include <functional>
#include <mutex>
#include <shared_mutex>
#include <unordered_map>

namespace ksl8 {

struct StHostName { // the device's name for a resource
    std::string strResID;
    u32 ulDevID = 0;
    int nMainType = 0, nSubType = -1;
    std::string strHostName;
};

struct StTaskResource { // in the form of the table
    std::string strResID, strMibIndex;
};

// The adapter's tables, and queries on the configuration of indicator groups.
class CKSL8DBInterface {
public:
    u32 init(); // reads what never changes while the process runs; repeated after a failure

    // ---- indicator groups and templates

    // A group's resource type. If the groups of one type measure different kinds of objects, each group is treated as a
    // separate type, and the second function returns the real one.
    u32 getResTypeIDByIndiGroupID(u32 indiGrpId, u32& resTypeId);
    // rc::OneResourceType: it isn't such a group.
    u32 getMutiInsTypeResTypeByIndiGrpID(u32 indiGrpId, u32& resTypeId) const;
    bool isTPOAMSupportedIndiGrp(u32 indiGrpId) const { return isEnabled(indiGrpId, 3); }
    bool isIPOAMIndiGrpEnableType1(u32 indiGrpId) const { return isEnabled(indiGrpId, 1); }
    bool isIPOAMIndiGrpEnableType0(u32 indiGrpId) const { return isEnabled(indiGrpId, 0); }
    // 1: identified by the system's indicator ids, otherwise by the devices' numbers.
    const IndicatorCfgMap& getIndicatorCfgMap(int which) const { return which == 1 ? m_byIndicator : m_byNumber; }
    static u32 isTmplTypeTCA(u32 tmplId, dao::CSqlSession&, bool& isTca);
    static u32 getSupportedIndicators(const std::vector<u32>& indicatorIds, u16 devTypeId, std::vector<u32>& supported);

    // ---- tasks on devices, with their resources

    // Inserts everything or nothing. Existing rows are kept.
    Result insertTaskInfo(const stK8DevInfoKey&, const std::string& taskIndex, EnCollectionType,
                          const std::vector<StTaskResource>&);
    static Result deleteFromResourceTable(u32 devId, const std::string& taskIndex,
                                          const std::vector<std::string>& resIds);
    static Result deleteTaskInfo(u32 devId, const std::string& taskIndex); // including its remaining resources
    static bool isLastTaskOnDevice(u32 devId);                             // whether it has at most one

    // ---- the upload servers that are set on the devices

    static u32 getUploadServers(const std::function<void(u32 devId, std::string address)>&);
    static Result setUploadServer(u32 devId, const std::string& address);
    static Result removeUploadServer(u32 devId);

    // ---- names of resources on devices

    u32 getAllHostNameMapping();
    // Stores new ones, and returns those that they replace. Nullopt: they could not be stored.
    std::optional<std::vector<StHostName>> fillHostObjInfo(std::vector<StHostName>);
    // "": it has none. Nullopt: the database is unavailable.
    std::optional<std::string> getHostObjNameFromDB(int mainType, const std::string& resId);
    // Not used yet: the reverse.
    static u32 getResIDFromHostObjNameDB(u32 devId, int mainType, const std::string& hostName, std::string& resId);
    static void getHostNameForTPOAM(const std::list<StructResFilter>&, std::list<StResAttrPair>& names);

    // Identifies this system in the names of its tasks, so that several systems can use a device. "": it can't be
    // derived from the address; nullopt: the database is unavailable.
    std::optional<std::string> uniqueNmsId();

private:
    bool isEnabled(u32 indiGrpId, int enableType) const { return m_enabledGroups.contains({indiGrpId, enableType}); }
    u32 loadDiffInstTypeIndiGrpID();
    u32 loadIPOAMSupportedIndiGrps();
    static u32 getUniqueNMSIDFromDB(std::string& id);
    static Result insertUniqueNmsIdInDB(u32& id);

    IndicatorCfgMap m_byNumber, m_byIndicator;
    std::map<u32, u32> m_ownTypes; // real types of groups that are treated as separate types
    std::set<std::pair<u32, int>> m_enabledGroups;

    std::shared_mutex m_lock; // for everything that changes
    std::unordered_map<u32, u32> m_resTypes;
    std::unordered_map<K8Resource, std::string, boost::hash<K8Resource>> m_hostNames;

    std::mutex m_nmsIdLock;
    std::string strUniqueNmsId;
};

} // namespace ksl8
