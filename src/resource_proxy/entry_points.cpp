#include "common/resource_list_plugin.h"

#include "pm_common/entry_point.h"
#include "pm_common/failure.h"
#include "pm_common/settings.h"
#include "resource_proxy/queries.h"

using namespace resource_proxy;

namespace {

u32 deviceId(const std::string& text) { return static_cast<u32>(leadingNumber(text)); }

// Sets the name and columns of a menu, even if there are too few conditions to fill it.
u64 beginMenu(StructMibParamMenu& menu, const char* key, std::list<std::string> columns,
              const std::vector<std::string>& conditions, std::size_t needed) {
    if (const std::string name = ZarvoGetResString(key); !name.empty()) menu.strMenuName = name;
    menu.lstMenuText = std::move(columns);
    return conditions.size() >= needed
               ? 0
               : failure(RES_PROXY_ERR_INVALID_PARAM, std::string(key) + ": Input Condition list is Invalid!!!!!");
}

} // namespace

u64 getResourceAttribute(int, const std::list<StructResFilter>& filters, int, std::list<StResAttrPair>& result) {
    return entryPoint([&] { return CResProxyQueryResIndex::getResIndex(filters, result); });
}

u64 getResListByResID(int userId, const std::list<StructResFilter>& filters, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] { return CResProxyQueryResByResID::getResListByResID(userId, filters, result); });
}

u64 getResListByNeID(int, const std::list<StResType>& types, u32 neId, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] { return CRESProxyQueryResByNeID::getResListByNeID(types, neId, result); });
}

u64 getResListByNeIDList(int, const std::list<StResType>& types, const std::list<int>& neIds,
                         const std::list<_stFilterCondition>& conditions, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] { return CRESProxyQueryResByNeID::getResListByNeIDList(types, neIds, conditions, result); });
}

u64 getResListByResType(int userId, const std::list<StResType>& types, const std::list<_stFilterCondition>& conditions,
                        std::list<stResourceKeyInfo>& result) {
    return entryPoint(
        [&] { return CResProxyQueryResByResType::getResListByResType(userId, types, conditions, result); });
}

u64 getPageResListByResType(int userId, const std::list<StResType>& types,
                            const std::list<_stFilterCondition>& conditions, const std::string& reqMarker, const int&,
                            std::list<stResourceKeyInfo>& result, std::string& rspMarker, int&) {
    return entryPoint([&] {
        return CResProxyQueryResByResType::getPageResListByResType(userId, types, conditions, reqMarker, result,
                                                                   rspMarker);
    });
}

u64 getUnMonitorResListByResType(int userId, const std::list<StResType>& types, const std::list<int>& neIds,
                                 const std::list<StFilterCondition>& conditions, const std::string& reqMarker,
                                 const int& limit, std::list<stResourceKeyInfo>& result, std::string& rspMarker,
                                 int& totalSize) {
    return entryPoint([&] {
        return CResProxyQueryResByResType::getUnMonitorResListByResType(userId, types, neIds, conditions, reqMarker,
                                                                        limit, result, rspMarker, totalSize);
    });
}

u64 getResListByFdn(const std::string& moc, const std::list<std::string>& fdns, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] { return CResProxyQueryResByResID::getResListByFdn(moc, fdns, result); });
}

u64 getMembersByResId(int, const std::list<StructResFilter>& filters, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] { return ResProxyQueryMembers::getMembersByResId(filters, result); });
}

// Conditions: left device, right device, two without effect, interface of the right device.
u64 getRmepFun(int, const std::string&, const std::vector<std::string>& conditions, StructMibParamMenu& menu) {
    return entryPoint([&]() -> u64 {
        if (const u64 code = beginMenu(menu, "MENU_SELECT_RMEP", {"RMEP_ID"}, conditions, 5)) return code;
        std::optional<int> mepId;
        if (const u64 code =
                CResProxyDBEngine::queryRmep(deviceId(conditions[0]), deviceId(conditions[1]), conditions[4], mepId))
            return code;
        menu.lstItem.assign(1, {mepId ? std::to_string(*mepId) : ""});
        return 0;
    });
}

// Conditions: device, interface.
u64 getMAFun(int, const std::string&, const std::vector<std::string>& conditions, StructMibParamMenu& menu) {
    return entryPoint([&]() -> u64 {
        if (const u64 code = beginMenu(menu, "MENU_SELECT_MA", {"MD_NAME", "MA_NAME"}, conditions, 2)) return code;
        std::list<CResProxyDBEngine::StMaInfo> associations;
        if (const u64 code = CResProxyDBEngine::queryMaList(deviceId(conditions[0]), conditions[1], associations))
            return code;
        menu.lstItem.clear();
        for (const auto& [mdName, maName] : associations) menu.lstItem.push_back({mdName, maName});
        return 0;
    });
}
