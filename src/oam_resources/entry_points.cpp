#include "oam_resources/resources.h"
#include "pm_common/entry_point.h"

u64 getResourceAttribute(int, const std::list<StructResFilter>& filters, int attrOperation,
                         std::list<StResAttrPair>& result) {
    return entryPoint([&] { return OAMResourceProxy::getResourceAttribute(filters, attrOperation, result); });
}

u64 getResListByResID(int, const std::list<StructResFilter>& filters, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] { return OAMResourceProxy::getResListByResID(filters, result); });
}

u64 getResListByNeID(int, const std::list<StResType>& types, u32 neId, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] { return OAMResourceProxy::getResListByNeID(types, neId, result); });
}

u64 getResListByNeIDList(int userId, const std::list<StResType>& types, const std::list<int>& neIds,
                         const std::list<_stFilterCondition>& conditions, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] { return OAMResourceProxy::getResListByNeIDList(userId, types, neIds, conditions, result); });
}

u64 getResListByResType(int userId, const std::list<StResType>& types, const std::list<_stFilterCondition>& conditions,
                        std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] { return OAMResourceProxy::getResListByResType(userId, types, conditions, result); });
}

u64 getCollectSideNEList(int userId, const StResType&, std::list<StructNeInfo>& result) {
    return entryPoint([&] { return OAMResourceProxy::getCollectSideNEList(userId, result); });
}
