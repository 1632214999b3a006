/*
 * Remembers which resources appear in history files, in two maps with a lock each. One map has the
 * resources by device, with a mark that checkResource sets and deleteInvalidResource evaluates and
 * clears, so whatever was missing between two such calls is deleted. The other finds a resource by
 * its description, which saves working it out again. The database is read once, at construction.
 * Later only deletions are written from here, so storing a new resource is up to the caller.
 */
#include "adapters/pw/found_resources.h"

#include "adapters/pw/settings.h"
#include "loggers/pms_logger.h"

namespace pw {

bool CBulkPWStaticInfo::isSupportDiscoverAll() {
    static const bool isOn = setting("Y1731_SUPPORT_DISCOVER_ALL") != 0;
    return isOn;
}

CBulkPWStaticInfo& CBulkPWStaticInfo::getInstance() {
    static auto& instance = *new CBulkPWStaticInfo;
    return instance;
}

CBulkPWStaticInfo::CBulkPWStaticInfo() {
    std::vector<CPWDBInterface::StDevResource> stored;
    if (CPWDBInterface::loadResourceInfo(stored) != rc::Ok) LogProcess::Warn("Loading Y1731 Resources Failed !!!");
    // Stored resources start as not seen. One that doesn't appear before the first
    // deleteInvalidResource for its device is deleted then.
    for (const auto& [devId, resTypeId, resource] : stored) insertResource(devId, resource, resTypeId, false);
}

bool CBulkPWStaticInfo::checkResource(u32 devId, const StResource& resource, u32 resTypeId) {
    const std::lock_guard lock(m_resourceLock);
    const auto device = m_mapDevResInfo.find(devId);
    if (device == m_mapDevResInfo.end()) return false;
    const auto types = device->second.find(resource.resID);
    if (types == device->second.end()) return false;
    const auto known = types->second.find(resTypeId);
    if (known == types->second.end()) return false;
    known->second.isSeen = true;
    // Only the name in memory changes, not the one in the database.
    if (known->second.name != resource.resName) known->second.name = resource.resName;
    return true;
}

void CBulkPWStaticInfo::insertResource(u32 devId, const StResource& resource, u32 resTypeId, bool isSeen) {
    const std::lock_guard lock(m_resourceLock);
    // An existing entry is replaced, together with its mark.
    m_mapDevResInfo[devId][resource.resID][resTypeId] = {resource.resName, isSeen};
}

void CBulkPWStaticInfo::deleteInvalidResource(u32 devId) {
    std::vector<CPWDBInterface::StDevResource> gone;
    {
        // The lock only covers the search. The database is accessed after it, so that slow
        // deletions don't block other threads, and the two locks are not held together.
        const std::lock_guard lock(m_resourceLock);
        const auto device = m_mapDevResInfo.find(devId);
        if (device == m_mapDevResInfo.end()) return;
        for (auto& [resId, types] : device->second) {
            for (auto next = types.begin(); next != types.end();) {
                // The iterator moves on before the entry is erased, because erasing invalidates
                // only iterators to that entry.
                const auto known = next++;
                // Seen entries stay, but lose their mark, so they must be seen again before the
                // next call.
                if (std::exchange(known->second.isSeen, false)) continue;
                gone.push_back({devId, known->first, {resId, {}}});
                types.erase(known);
            }
        }
        // A resource stays as long as one of its types does.
        std::erase_if(device->second, [](const auto& resource) { return resource.second.empty(); });
    }
    for (const auto& resource : gone) {
        deleteResDetailsFromMap(resource.resource.resID);
        // After a failure, the resource is gone from memory but still stored, so the next start
        // loads it again.
        if (CPWDBInterface::deleteOneResource(resource) != rc::Ok)
            CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to Delete Resource from DB: Devid:%d,Resource:%s", devId,
                                 resource.resource.resID.c_str());
    }
}

u32 CBulkPWStaticInfo::getResDetailsFromMap(const std::string& description, StResource& resource) const {
    const std::lock_guard lock(m_descriptionLock);
    const auto known = m_mapResDescDetails.find(description);
    // The caller's resource is left unchanged.
    if (known == m_mapResDescDetails.end()) return rc::Failed;
    resource = known->second;
    return rc::Ok;
}

void CBulkPWStaticInfo::insertResDetailsInMap(const std::string& description, const StResource& resource) {
    if (description.empty() || resource.resID.empty() || resource.resName.empty())
        return CPMSLogger::writeLog({EnLogLevel::Warn},
                                    "Resource Details are not correct not Updating in the memory for: Description = "
                                    "%s,RES_ID = |%s|,RES_NAME = |%s|",
                                    description.c_str(), resource.resID.c_str(), resource.resName.c_str());
    const std::lock_guard lock(m_descriptionLock);
    m_mapResDescDetails[description] = resource;
}

void CBulkPWStaticInfo::deleteResDetailsFromMap(const std::string& resId) {
    const std::lock_guard lock(m_descriptionLock);
    auto first = m_mapResDescDetails.end();
    // The map has no order, so all entries are compared to find the alphabetically first
    // description. If "a" and "b" both lead to the resource, "a" is erased and "b" stays.
    for (auto entry = m_mapResDescDetails.begin(); entry != m_mapResDescDetails.end(); ++entry)
        if (entry->second.resID == resId && (first == m_mapResDescDetails.end() || entry->first < first->first))
            first = entry;
    if (first != m_mapResDescDetails.end()) m_mapResDescDetails.erase(first);
}

} // namespace pw
