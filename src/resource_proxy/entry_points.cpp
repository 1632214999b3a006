#include "common/resource_list_plugin.h"

#include "loggers/proxy_interface_logger.h"
#include "pm_common/entry_point.h"
#include "pm_common/failure.h"
#include "pm_common/settings.h"
#include "resource_proxy/queries.h"

using namespace resource_proxy;
using namespace CProxyInterfaceLogger;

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

// Conditions: left device, right device, two without effect, interface of the right device.
u64 fillRmepMenu(const std::vector<std::string>& conditions, StructMibParamMenu& menu) {
    if (const u64 code = beginMenu(menu, "MENU_SELECT_RMEP", {"RMEP_ID"}, conditions, 5)) return code;
    std::optional<int> mepId;
    if (const u64 code =
            CResProxyDBEngine::queryRmep(deviceId(conditions[0]), deviceId(conditions[1]), conditions[4], mepId))
        return code;
    menu.lstItem.assign(1, {mepId ? std::to_string(*mepId) : ""});
    return 0;
}

// Conditions: device, interface.
u64 fillMaMenu(const std::vector<std::string>& conditions, StructMibParamMenu& menu) {
    if (const u64 code = beginMenu(menu, "MENU_SELECT_MA", {"MD_NAME", "MA_NAME"}, conditions, 2)) return code;
    std::list<CResProxyDBEngine::StMaInfo> associations;
    if (const u64 code = CResProxyDBEngine::queryMaList(deviceId(conditions[0]), conditions[1], associations))
        return code;
    menu.lstItem.clear();
    for (const auto& [mdName, maName] : associations) menu.lstItem.push_back({mdName, maName});
    return 0;
}

} // namespace

u64 getResourceAttribute(int userId, const std::list<StructResFilter>& filters, int attrOperation,
                         std::list<StResAttrPair>& result) {
    return entryPoint([&] {
        const u64 code = CResProxyQueryResIndex::getResIndex(filters, result);
        logGetResourceAttribute(0, "", userId, filters, attrOperation, result, code, EnLogLevel::Debug);
        return code;
    });
}

u64 getResListByResID(int userId, const std::list<StructResFilter>& filters, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] {
        const u64 code = CResProxyQueryResByResID::getResListByResID(userId, filters, result);
        logGetResListByResId(0, "", userId, filters, result, code, EnLogLevel::Debug);
        return code;
    });
}

u64 getResListByNeID(int userId, const std::list<StResType>& types, u32 neId, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] {
        const u64 code = CRESProxyQueryResByNeID::getResListByNeID(types, neId, result);
        logGetResListByNeId(0, userId, types, static_cast<int>(neId), result, code, EnLogLevel::Debug);
        return code;
    });
}

u64 getResListByNeIDList(int userId, const std::list<StResType>& types, const std::list<int>& neIds,
                         const std::list<_stFilterCondition>& conditions, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] {
        const u64 code = CRESProxyQueryResByNeID::getResListByNeIDList(types, neIds, conditions, result);
        logGetResListByNeIdList(0, userId, types, neIds, conditions, result, code, EnLogLevel::Debug);
        return code;
    });
}

u64 getResListByResType(int userId, const std::list<StResType>& types, const std::list<_stFilterCondition>& conditions,
                        std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] {
        const u64 code = CResProxyQueryResByResType::getResListByResType(userId, types, conditions, result);
        logGetResListByResType(0, userId, types, conditions, result, code, EnLogLevel::Debug);
        return code;
    });
}

u64 getPageResListByResType(int userId, const std::list<StResType>& types,
                            const std::list<_stFilterCondition>& conditions, const std::string& reqMarker, const int&,
                            std::list<stResourceKeyInfo>& result, std::string& rspMarker, int& totalSize) {
    return entryPoint([&] {
        const u64 code = CResProxyQueryResByResType::getPageResListByResType(userId, types, conditions, reqMarker,
                                                                             result, rspMarker);
        logGetPageResListByResType(0, userId, types, rspMarker, totalSize, conditions, result, code, EnLogLevel::Debug);
        return code;
    });
}

u64 getUnMonitorResListByResType(int userId, const std::list<StResType>& types, const std::list<int>& neIds,
                                 const std::list<StFilterCondition>& conditions, const std::string& reqMarker,
                                 const int& limit, std::list<stResourceKeyInfo>& result, std::string& rspMarker,
                                 int& totalSize) {
    return entryPoint([&] {
        const u64 code = CResProxyQueryResByResType::getUnMonitorResListByResType(
            userId, types, neIds, conditions, reqMarker, limit, result, rspMarker, totalSize);
        logGetUnmonitorResListByResType(0, userId, types, neIds, conditions, reqMarker, limit, result, rspMarker,
                                        totalSize, "", code, EnLogLevel::Debug);
        return code;
    });
}

u64 getResListByFdn(const std::string& moc, const std::list<std::string>& fdns, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] {
        const u64 code = CResProxyQueryResByResID::getResListByFdn(moc, fdns, result);
        logGetResListByFdn(0, "", moc, fdns, result, code, EnLogLevel::Debug);
        return code;
    });
}

u64 getMembersByResId(int userId, const std::list<StructResFilter>& filters, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] {
        const u64 code = ResProxyQueryMembers::getMembersByResId(filters, result);
        logGetMembersByResId(0, "", userId, filters, result, code, EnLogLevel::Debug);
        return code;
    });
}

u64 getRmepFun(int resTypeId, const std::string& tdtName, const std::vector<std::string>& conditions,
               StructMibParamMenu& menu) {
    return entryPoint([&] {
        const u64 code = fillRmepMenu(conditions, menu);
        logGetMenuFun(static_cast<u32>(resTypeId), tdtName, conditions, "getRmepFun", menu, code, EnLogLevel::Debug);
        return code;
    });
}

u64 getMAFun(int resTypeId, const std::string& tdtName, const std::vector<std::string>& conditions,
             StructMibParamMenu& menu) {
    return entryPoint([&] {
        const u64 code = fillMaMenu(conditions, menu);
        logGetMenuFun(static_cast<u32>(resTypeId), tdtName, conditions, "getMAFun", menu, code, EnLogLevel::Debug);
        return code;
    });
}
