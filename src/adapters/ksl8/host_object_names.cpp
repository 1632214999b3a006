#include "adapter_registry/mib_object.h"
#include "adapters/ksl8/device_access.h"
#include "adapters/ksl8/mib_tables.h"
#include "adapters/ksl8/task_adapter.h"
#include "pm_common/failure.h"
#include "pm_common/inventory.h"
#include "snmp/session.h"

#include <algorithm>
#include <array>

// Finds out the names that devices use for the resources of a request.
namespace ksl8 {

using namespace CKSL8RouterAdapterCommonFunctions;

namespace {

constexpr const char* kStoredNames = "PMS_TDT"; // used instead of a category if the names are in the database

std::string tdtNameOf(int mainType, u32 resTypeId) { // "": the name of the device's type
    constexpr std::array endToEnd{7340554, 7340558, 7340564};
    constexpr std::array<u32, 3> ofQLT4400{691035, 691037, 691045};
    if (std::ranges::count(endToEnd, mainType))
        return std::ranges::count(ofQLT4400, resTypeId) ? "E2E_QLT4400" : "E2E_SC";
    return mainType == 7200 || mainType == 7202 ? "OAM" : "";
}

// "": the name must be looked up.
std::string ownName(const _stPMCollectionInfo& collection, u32 resTypeId, bool isOam) {
    if (resTypeId == kTwamp) return "TEST SESSION " + collection.oPMRes.strMibIndex + ", PRIORITY 0";
    if (isOam)
        for (const _stExtAttr& attribute : collection.lstExtAttr)
            if (attribute.strKey == "sourceTestID") return attribute.strValue;
    return "";
}

StHostName named(const StructResFilter& resource, std::string name) {
    return {resource.resId, static_cast<u32>(resource.neId), resource.mainType, resource.subType, std::move(name)};
}

} // namespace

bool CKSL8RouterDeviceNormalTaskAdapter::handleFillHostObjMap(const CollectTaskSet& tasks) {
    CKSL8DBInterface& database = m_tasks.database();
    std::vector<StHostName> names;
    std::set<std::pair<int, std::string>> seen;
    std::map<std::pair<u32, std::string>, std::list<StructResFilter>> unnamed; // by resource type and category
    for (const CollectTaskPtr& task : tasks) {
        const u32 group = task->ulIndiGroupID;
        const bool isOam = database.isTPOAMSupportedIndiGrp(group) || database.isIPOAMIndiGrpEnableType0(group);
        u32 resTypeId = 0;
        if (database.getResTypeIDByIndiGroupID(group, resTypeId) != rc::Ok) continue;
        for (const CollectionPtr& collection : task->lstCollection) {
            const _stPMCollectionResource& resource = collection->oPMRes;
            if (!seen.insert({resource.nMainType, resource.strResID}).second) continue;
            const StructResFilter filter{resource.nMainType, resource.nSubType, resource.strResID,
                                         static_cast<int>(resource.uNeID)};
            if (std::string own = ownName(*collection, resTypeId, isOam); !own.empty()) {
                names.push_back(named(filter, std::move(own)));
                continue;
            }
            std::string tdtName = isOam ? kStoredNames : tdtNameOf(resource.nMainType, resTypeId);
            if (tdtName.empty()) tdtName = m_tasks.getTDTNameByDevID(resource.uNeID);
            unnamed[{resTypeId, tdtName.empty() ? "Router" : tdtName}].push_back(filter);
        }
    }
    for (const auto& [where, resources] : unnamed) {
        std::map<std::string, std::string> found;
        for (StResAttrPair& pair : askForNames(where.first, where.second, resources))
            found.insert_or_assign(std::move(pair.resId), std::move(pair.attrValue));
        for (const StructResFilter& resource : resources)
            if (const auto name = found.find(resource.resId); name != found.end())
                names.push_back(named(resource, name->second));
    }
    auto replaced = database.fillHostObjInfo(std::move(names));
    return replaced && rename(*std::move(replaced)) && m_unknown.empty();
}

// Changes the names in the device's tasks, which still use the old ones.
bool CKSL8RouterDeviceNormalTaskAdapter::rename(std::vector<StHostName> resources) {
    if (resources.empty()) return true;
    const u32 devId = resources.front().ulDevID;
    std::erase_if(resources, [&](const StHostName& old) {
        return m_tasks.users().tasksWith(devId, {old.nMainType, old.strResID}).empty();
    });
    if (resources.empty()) return true;
    withDevice(devId, [&](const K8Device& device) {
        int result = 0;
        std::erase_if(resources, [&](const StHostName& old) {
            // After a time-out, the others would time out too.
            if (result != snmp::Timeout) result = rename(device, old);
            return result == 0;
        });
        return u32{rc::Ok};
    });
    if (resources.empty()) return true;
    LogProcess::Warn("Device " + std::to_string(devId) + " measures renamed resources under their old names");
    // Stores the old names again, so that the next request repeats this.
    m_tasks.database().fillHostObjInfo(std::move(resources));
    return false;
}

int CKSL8RouterDeviceNormalTaskAdapter::rename(const K8Device& device, const StHostName& old) {
    const ResourceUsers& users = m_tasks.users();
    const auto nameOf = [&](const K8Resource& one) {
        return m_tasks.database().getHostObjNameFromDB(one.first, one.second).value_or("");
    };
    const K8Resource resource{old.nMainType, old.strResID};
    for (const auto& [task, group] : users.tasksWith(old.ulDevID, resource)) {
        if (measuresAll(group)) continue;
        const auto write = [&](const std::string& name, int rowStatus) {
            int refused = -1;
            const int result =
                CKSL8ResourceMibTable(device.session, device.record)
                    .writeKsl8ResInfo(task, getObjectTypeID(*device.record, group), {&name, 1}, rowStatus, refused);
            return bulk_statistics::isAsWanted(result, rowStatus) ? 0 : result;
        };
        const auto hasOld = [&](const K8Resource& other) { return nameOf(other) == old.strHostName; };
        if (const int result = write(nameOf(resource), kCreateAndGo)) return result;
        if (std::ranges::any_of(users.resources(old.ulDevID, task), hasOld)) continue;
        if (const int result = write(old.strHostName, kDestroy)) return result;
    }
    return 0;
}

std::list<StResAttrPair> CKSL8RouterDeviceNormalTaskAdapter::askForNames(u32 resTypeId, const std::string& tdtName,
                                                                         const std::list<StructResFilter>& resources) {
    constexpr int user = 10, hostObjectName = 1;
    std::list<StResAttrPair> names;
    if (tdtName == kStoredNames) {
        CKSL8DBInterface::getHostNameForTPOAM(resources, names);
        return names;
    }
    u32 realType = resTypeId;
    m_tasks.database().getMutiInsTypeResTypeByIndiGrpID(resTypeId, realType);
    const u32 code =
        CLoadResourceCommonInterface::getResourceAttribute(realType, tdtName, user, resources, hostObjectName, names);
    if (names.empty()) failure(code, "Get Object Name from Proxy failed");
    if (code != rc::Ok)
        for (const StructResFilter& one : resources) m_unknown.insert({one.mainType, one.resId});
    return names;
}

} // namespace ksl8
