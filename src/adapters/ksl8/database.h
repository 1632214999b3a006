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

struct StHostName { // what a device calls a resource
    std::string strResID;
    u32 ulDevID = 0;
    int nMainType = 0, nSubType = -1;
    std::string strHostName;
};

struct StTaskResource { // as it stands in the table
    std::string strResID, strMibIndex;
};

// The adapter's tables, and what the configuration says of indicator groups.
class CKSL8DBInterface {
public:
    u32 init(); // what holds as long as the process; repeated after a failure

    // ---- indicator groups and templates

    // A group's resource type. Where groups of one type measure different kinds of objects, each group counts as a type
    // of its own, and the second function tells the real one.
    u32 getResTypeIDByIndiGroupID(u32 indiGrpId, u32& resTypeId);
    u32 getMutiInsTypeResTypeByIndiGrpID(u32 indiGrpId, u32& resTypeId) const; // 0x39000A26: not such a group
    bool isTPOAMSupportedIndiGrp(u32 indiGrpId) const { return isEnabled(indiGrpId, 3); }
    bool isIPOAMIndiGrpEnableType1(u32 indiGrpId) const { return isEnabled(indiGrpId, 1); }
    bool isIPOAMIndiGrpEnableType0(u32 indiGrpId) const { return isEnabled(indiGrpId, 0); }
    // 1: by the system's indicator ids, else by the devices' numbers.
    const IndicatorCfgMap& getIndicatorCfgMap(int which) const { return which == 1 ? m_byIndicator : m_byNumber; }
    static u32 isTmplTypeTCA(u32 tmplId, dao::CSqlSession&, bool& isTca);
    static u32 getSupportedIndicators(const std::vector<u32>& indicatorIds, u16 devTypeId, std::vector<u32>& supported);

    // ---- tasks on devices, with their resources

    // All of it or nothing. What stands there already stays.
    Result insertTaskInfo(const stK8DevInfoKey&, const std::string& taskIndex, EnCollectionType,
                          const std::vector<StTaskResource>&);
    static Result deleteFromResourceTable(u32 devId, const std::string& taskIndex,
                                          const std::vector<std::string>& resIds);
    static Result deleteTaskInfo(u32 devId, const std::string& taskIndex); // with the resources that it still has
    static bool isLastTaskOnDevice(u32 devId);                             // it has one at most

    // ---- the upload servers that devices have been told

    static u32 getUploadServers(const std::function<void(u32 devId, std::string address)>&);
    static Result setUploadServer(u32 devId, const std::string& address);
    static Result removeUploadServer(u32 devId);

    // ---- names of resources on devices

    u32 getAllHostNameMapping();
    std::vector<StHostName> fillHostObjInfo(std::vector<StHostName>); // stores what is new, gives what that replaces
    // "": it has none. Nothing: the database does not answer.
    std::optional<std::string> getHostObjNameFromDB(int mainType, const std::string& resId);
    // Idle: the other way round.
    static u32 getResIDFromHostObjNameDB(u32 devId, int mainType, const std::string& hostName, std::string& resId);
    static void getHostNameForTPOAM(const std::list<StructResFilter>&, std::list<StResAttrPair>& names);

    // This system's mark in the names of its tasks, so that several can use a device. "": its address gives none;
    // nothing: the database can't tell now.
    std::optional<std::string> uniqueNmsId();

private:
    bool isEnabled(u32 indiGrpId, int enableType) const { return m_enabledGroups.contains({indiGrpId, enableType}); }
    u32 loadDiffInstTypeIndiGrpID();
    u32 loadIPOAMSupportedIndiGrps();
    static u32 getUniqueNMSIDFromDB(std::string& id);
    static Result insertUniqueNmsIdInDB(u32& id);

    IndicatorCfgMap m_byNumber, m_byIndicator;
    std::map<u32, u32> m_ownTypes; // real types of groups that count as types of their own
    std::set<std::pair<u32, int>> m_enabledGroups;

    std::shared_mutex m_lock; // of what changes
    std::unordered_map<u32, u32> m_resTypes;
    std::unordered_map<K8Resource, std::string, boost::hash<K8Resource>> m_hostNames;

    std::mutex m_nmsIdLock;
    std::string strUniqueNmsId;
};

} // namespace ksl8
