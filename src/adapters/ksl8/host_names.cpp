#include "adapters/bulk_statistics/statistics_tables.h"
#include "adapters/ksl8/database.h"
#include "data_store/query.h"
#include "dbgate/outage_watch.h"
#include "pm_common/failure.h"
#include "pm_common/settings.h"
#include "pm_common/whole_number.h"

namespace ksl8 {

u32 CKSL8DBInterface::getAllHostNameMapping() {
    decltype(m_hostNames) names;
    const u32 code = query("CKSL8DBInterfaceDAO::getAllHostNameMapping__WrapSql", {},
                           [&](int mainType, std::string resId, std::string name) {
                               names.insert_or_assign({mainType, std::move(resId)}, std::move(name));
                           },
                           {.failed = {rc::QueryFailed}});
    if (code != rc::Ok) return code;
    const std::lock_guard lock(m_lock);
    m_hostNames = std::move(names);
    return rc::Ok;
}

std::optional<std::vector<StHostName>> CKSL8DBInterface::fillHostObjInfo(std::vector<StHostName> names) {
    std::vector<StHostName> replaced;
    {
        const std::shared_lock lock(m_lock);
        std::erase_if(names, [&](const StHostName& name) {
            const auto known = m_hostNames.find({name.nMainType, name.strResID});
            // Without a name, the id is used.
            const std::string& old = known != m_hostNames.end() ? known->second : name.strResID;
            if (old == name.strHostName) return known != m_hostNames.end();
            replaced.push_back(name);
            replaced.back().strHostName = old;
            return false;
        });
    }
    dao::CSqlSession session;
    std::vector<StHostName> failed;
    const u32 code = writeAll(names, failed, rc::QueryFailed, [&](const std::vector<StHostName>& part) {
        return session.Insert("CKSL8DBInterfaceDAO::insertHostNameToDBBatch__WrapSql", {{"names", part}});
    });
    if (code != rc::Ok) { // the next request stores them
        LogProcess::Warn("Host Name Insertion into DB Failed");
        return {};
    }
    const std::lock_guard lock(m_lock);
    for (StHostName& name : names)
        m_hostNames.insert_or_assign({name.nMainType, std::move(name.strResID)}, std::move(name.strHostName));
    return replaced;
}

std::optional<std::string> CKSL8DBInterface::getHostObjNameFromDB(int mainType, const std::string& resId) {
    {
        const std::shared_lock lock(m_lock);
        if (const auto known = m_hostNames.find({mainType, resId}); known != m_hostNames.end()) return known->second;
    }
    std::string name; // other processes also write to this table
    const u32 code =
        query("CKSL8DBInterfaceDAO::getHostObjNameFromDB__WrapSql", {{"mainType", mainType}, {"resId", resId}},
              [&](std::string found) { name = std::move(found); });
    return code == rc::Ok ? std::optional(std::move(name)) : std::nullopt;
}

u32 CKSL8DBInterface::getResIDFromHostObjNameDB(u32 devId, int mainType, const std::string& hostName,
                                                std::string& resId) {
    return query("CKSL8DBInterfaceDAO::getResIDFromHostObjNameDB__WrapSql",
                 {{"devId", devId}, {"mainType", mainType}, {"hostName", hostName}},
                 [&](std::string found) { resId = std::move(found); });
}

void CKSL8DBInterface::getHostNameForTPOAM(const std::list<StructResFilter>& resources,
                                           std::list<StResAttrPair>& names) {
    std::vector<std::string> resIds;
    for (const StructResFilter& resource : resources) resIds.push_back(resource.resId);
    query("CKSL8DBInterfaceDAO::getHostNameForTPOAM__WrapSql", {{"resIds", resIds}},
          [&](std::string resId, std::string name) {
              names.push_back({std::move(resId), std::move(name)});
          },
          {.failed = {rc::StatementFailed, Say::Error, "Fail to get host name for tpoam"}});
}

// ---- the id of this system

std::optional<std::string> CKSL8DBInterface::uniqueNmsId() {
    const std::lock_guard lock(m_nmsIdLock);
    if (strUniqueNmsId.empty() && getUniqueNMSIDFromDB(strUniqueNmsId) != rc::Ok) return {};
    return strUniqueNmsId;
}

u32 CKSL8DBInterface::getUniqueNMSIDFromDB(std::string& text) {
    u32 id = 0;
    if (const u32 code =
            query("CKSL8DBInterfaceDAO::getUniqueNMSIDFromDB__WrapSql", {}, [&](u32 found) { id = found; }))
        return code;
    const dao::OutageWatch watch;
    if (id == 0 && insertUniqueNmsIdInDB(id) != rc::Ok) LogProcess::Warn("Failed to get insert NMS ID");
    if (id == 0 && watch.sawOutage()) return rc::NoConnection; // without the id, tasks could belong to another system
    if (id != 0) text = std::to_string(id);
    return rc::Ok;
}

// Derives the id from the server's address, without its first number and the dots: 123 for "10.1.2.3".
Result CKSL8DBInterface::insertUniqueNmsIdInDB(u32& id) {
    const std::string address = ZARVOCommonUtils::hostipaddr();
    std::string digits = address.substr(std::min(address.find('.'), address.size()));
    bulk_statistics::removeDots(digits);
    id = wholeNumber<u32>(digits).value_or(0);
    if (id == 0) return failure(rc::StatementFailed, "No unique NMS id can be derived from the address " + address);
    dao::CSqlSession session;
    return codeOf(session.Insert("CKSL8DBInterfaceDAO::insertUniqueNmsIdInDB__WrapSql", {{"id", id}}));
}

} // namespace ksl8
