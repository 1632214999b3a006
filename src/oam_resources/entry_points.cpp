#include "loggers/proxy_interface_logger.h"
#include "oam_resources/resources.h"
#include "pm_common/entry_point.h"

using namespace CProxyInterfaceLogger;

u64 getResourceAttribute(int userId, const std::list<StructResFilter>& filters, int attrOperation,
                         std::list<StResAttrPair>& result) {
    return entryPoint([&] {
        const u64 code = OAMResourceProxy::getResourceAttribute(filters, attrOperation, result);
        logGetResourceAttribute(0, "OAM", userId, filters, attrOperation, result, code, EnLogLevel::Debug);
        return code;
    });
}

u64 getResListByResID(int userId, const std::list<StructResFilter>& filters, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] {
        const u64 code = OAMResourceProxy::getResListByResID(filters, result);
        logGetResListByResId(0, "OAM", userId, filters, result, code, EnLogLevel::Debug);
        return code;
    });
}

u64 getResListByNeID(int userId, const std::list<StResType>& types, u32 neId, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] {
        const u64 code = OAMResourceProxy::getResListByNeID(types, neId, result);
        logGetResListByNeId(0, userId, types, static_cast<int>(neId), result, code, EnLogLevel::Debug);
        return code;
    });
}

u64 getResListByNeIDList(int userId, const std::list<StResType>& types, const std::list<int>& neIds,
                         const std::list<_stFilterCondition>& conditions, std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] {
        const u64 code = OAMResourceProxy::getResListByNeIDList(userId, types, neIds, conditions, result);
        logGetResListByNeIdList(0, userId, types, neIds, conditions, result, code, EnLogLevel::Debug);
        return code;
    });
}

u64 getResListByResType(int userId, const std::list<StResType>& types, const std::list<_stFilterCondition>& conditions,
                        std::list<stResourceKeyInfo>& result) {
    return entryPoint([&] {
        const u64 code = OAMResourceProxy::getResListByResType(userId, types, conditions, result);
        logGetResListByResType(0, userId, types, conditions, result, code, EnLogLevel::Debug);
        return code;
    });
}

u64 getCollectSideNEList(int userId, const StResType& type, std::list<StructNeInfo>& result) {
    return entryPoint([&] {
        const u64 code = OAMResourceProxy::getCollectSideNEList(userId, result);
        logGetCollectSideNEList(0, "OAM", userId, type, result, code, EnLogLevel::Debug);
        return code;
    });
}
