/*
 * Logs the queries sent through the proxy interface and what came back. Most public functions
 * bundle level, code and the caller's place in a Line, and give logCall two lambdas: one logs the
 * query, the other the returned records. The helpers above them write one line per record and are
 * shared between calls with the same record types. A few functions do without logCall, because
 * they log their records at the caller's level or have another idea of an empty result. Nothing is
 * kept between calls.
 */
#include "loggers/proxy_interface_logger.h"

using CPMSLogger::Line;
using CPMSLogger::writeLog;

namespace {

constexpr EnLogLevel Debug = EnLogLevel::Debug;
// These two prefixes mark the line with a call's outcome; the query and record lines begin with
// PROXY_INTERFACE even if the call failed.
constexpr const char* Ok = "PROXY_INTERFACE";
constexpr const char* Failed = "PROXY_INTERFACE_ERROR";

// ---- records, one line each

void logStResType(const std::list<StResType>& types, const Line& line) {
    // An empty list writes nothing, here and in the other record helpers, so the log doesn't show
    // that a filter was empty.
    for (const auto& type : types)
        writeLog(line, "PROXY_INTERFACE called for Main Type: %d, Sub Type: %d", type.mainType, type.subType);
}

// Numbers the resources from 1. The casts are needed because %d takes an int, while size() returns
// a wider type. Members and attributes are only counted, not listed.
void logStResourceKeyInfo(const std::list<stResourceKeyInfo>& resources, const Line& line) {
    int number = 0;
    for (const auto& r : resources)
        writeLog(line,
                 "PROXY_INTERFACE log for %s: Output %d Device Id - %d, TDTName - %s, ResourceId - %s, "
                 "ResourceName - %s, mainType - %d, subType - %d, pLstResMem.size() - %d, pLstExtAttr.size() - %d",
                 r.tdtName.c_str(), ++number, int(r.devId), r.tdtName.c_str(), r.resId.c_str(), r.resName.c_str(),
                 r.mainType, r.subType, int(r.lstResMem.size()), int(r.lstExtAttr.size()));
}

// The same record as in logStResourceKeyInfo, but the TDT's name appears only in the introduction,
// not as a field.
void logStResource(const std::list<stResourceKeyInfo>& resources, const Line& line) {
    int number = 0;
    for (const auto& r : resources)
        writeLog(line,
                 "PROXY_INTERFACE log for %s TDT: Output %d Device Id - %d, ResourceId - %s, ResourceName - %s, "
                 "mainType - %d, subType - %d, pLstResMem.size() - %d, pLstExtAttr.size() - %d",
                 r.tdtName.c_str(), ++number, int(r.devId), r.resId.c_str(), r.resName.c_str(), r.mainType, r.subType,
                 int(r.lstResMem.size()), int(r.lstExtAttr.size()));
}

// Used by the calls that ask for resources by their ID. The lines don't name the call, so they are
// understood from the query line before them.
void logStResFilter(const std::list<StructResFilter>& filters, const Line& line) {
    for (const auto& filter : filters)
        writeLog(line, "PROXY_INTERFACE called for Main Type: %d, Sub Type: %d, Resource ID %s.", filter.mainType,
                 filter.subType, filter.resId.c_str());
}

void logDeviceIDList(const std::list<int>& devices, const Line& line) {
    for (const int device : devices) writeLog(line, "PROXY_INTERFACE called for Device: %d", device);
}

void logLstCondition(const std::vector<std::string>& conditions, const Line& line) {
    for (const auto& condition : conditions)
        writeLog(line, "PROXY_INTERFACE getMenuFun called for Condition: %s.", condition.c_str());
}

void logLstMenuText(const std::list<std::string>& texts, const Line& line) {
    int number = 0;
    for (const auto& text : texts)
        writeLog(line, "PROXY_INTERFACE getMenuFun Output lstMenuText Item %d: %s.", ++number, text.c_str());
}

// The number runs on across the inner lists: {{a, b}, {c}} gives the items 1, 2 and 3, so the log
// doesn't show where one list ends.
void logLstItem(const std::vector<std::list<std::string>>& items, const Line& line) {
    int number = 0;
    for (const auto& values : items)
        for (const auto& value : values)
            writeLog(line, "PROXY_INTERFACE getMenuFun Output lstOfMenuItemValue Item %d: %s.", ++number,
                     value.c_str());
}

void logStNeResName(const std::list<stNEResName>& names, const Line& line) {
    for (const auto& name : names)
        writeLog(line, "PROXY_INTERFACE getResIdByIfName called for Device ID: %d, Res Name: %s.", name.devId,
                 name.resName.c_str());
}

// Names getResListByNeIDs in its text, so another call would need its own wording, or a parameter
// as in logFilters.
void logStResTypeComplexFilterCond(const std::list<_stResTypeComplexFilterCond>& filters, const Line& line) {
    for (const auto& filter : filters)
        writeLog(line, "PROXY_INTERFACE getResListByNeIDs called for Attribute Key: %s, Operator: %d, Filter value: %s",
                 filter.strAttrKey.c_str(), filter.iOperator, filter.strFilterValue.c_str());
}

// Flattens both levels of lists. Each line repeats the device, because logGetResIdByIndex writes
// no other line about its query.
void logOneResIndex(const std::list<std::list<StMibIndexResAttrPair>>& indexes, u32 devId, const Line& line) {
    for (const auto& pairs : indexes)
        for (const auto& pair : pairs)
            writeLog(line,
                     "PROXY_INTERFACE getResIdByIndex called for Device ID: %u, MIB Index: %s, Attribute Value: %s.",
                     devId, pair.mibIndex.c_str(), pair.attrValue.c_str());
}

// Several calls share this, so the name of the call is a parameter. It must match the name in the
// caller's query line, or the lines can't be found together.
void logFilters(const char* call, const std::list<_stFilterCondition>& filters, const Line& line) {
    for (const auto& filter : filters)
        writeLog(line, "PROXY_INTERFACE %s called for Attribute Key: %s, Filter value: %s.", call,
                 filter.strAttrKey.c_str(), filter.strFilterValue.c_str());
}

void logResIds(const char* call, const std::list<std::string>& resIds, const Line& line) {
    for (const auto& resId : resIds) writeLog(line, "PROXY_INTERFACE %s called for Res ID: %s", call, resId.c_str());
}

void logOssResults(const char* call, const std::list<_StOssResIInfo>& results, const Line& line) {
    int number = 0;
    for (const auto& r : results)
        writeLog(line, "PROXY_INTERFACE %s Output lstResInfo Item %d: strId: %s, ossResName: %s, ossResType: %s.", call,
                 ++number, r.strId.c_str(), r.ossResName.c_str(), r.ossResType.c_str());
}

// ---- calls

// Logs how many records a call has returned. False: it failed or found nothing, and there is nothing more to log.
bool logSize(const char* call, std::size_t size, const Line& line) {
    // An empty list counts as a failure even if the code is 0: the line then reads
    // "PROXY_INTERFACE_ERROR getResListByFdn Output list size: 0".
    const bool found = line.code == 0 && size != 0;
    writeLog(line, "%s %s Output list size: %d", found ? Ok : Failed, call, int(size));
    return found;
}

// Logs the query and the number of results at the caller's level. The records are only logged in debug mode, at any
// level.
template <class Asked, class Records>
void logCall(const char* call, std::size_t size, const Line& line, const Asked& asked, const Records& records) {
    // The lambdas run before this function returns, so they may capture the caller's parameters by
    // reference. Example: three resources at level Info give the query and "Output list size: 3"
    // at Info, then three records at Debug if that is enabled. With Info off and Debug on, only
    // the records are logged.
    if (CPMSLogger::isEnabled(line.level)) {
        asked();
        // Leaves the whole function, not just this block: after a failure or an empty result, no
        // records follow.
        if (!logSize(call, size, line)) return;
    }
    // Also reached when the caller's level is off. The code has not been checked then, so records
    // of a failed call are logged too, if it returned any.
    if (LogProcess::isDebugEnabled()) records(Line{Debug, line.code, line.location});
}

} // namespace

void CProxyInterfaceLogger::logGetRoleIDByDevID(u32 resType, int userId, const std::string& tdt,
                                                const std::list<_stDevInfo>& devices, unsigned long code,
                                                EnLogLevel level, const Location& location) {
    // Doesn't use logCall, because the devices are logged at the caller's level, not at Debug. So
    // this check has to cover all that follows.
    if (!CPMSLogger::isEnabled(level)) return;
    const Line line{level, code, location};
    writeLog(line, "PROXY_INTERFACE getRoleIDByDevID called for Res Type: %u, User ID: %d, TDT: %s.", resType, userId,
             tdt.c_str());
    // Ends here on an error code or an empty list, so the numbered lines below belong to a
    // successful call.
    if (!logSize("getRoleIDByDevID", devices.size(), line)) return;
    int number = 0;
    for (const auto& d : devices)
        writeLog(line,
                 "PROXY_INTERFACE getRoleIDByDevID Output %d DevId - %d, DevTypeId - %d, DevVerTypeId - %d, "
                 "DevRoleId - %d, DevVersion - %s.",
                 ++number, d.DevId, d.DevTypeId, d.DevVerTypeId, d.DevRoleId, d.DevVersion.c_str());
}

void CProxyInterfaceLogger::logGetOssResInfoByIfIndex(int userId, int devId, const Texts& resIds, const ResTypes& types,
                                                      const std::list<_StOssResIInfo>& results, int dlmType,
                                                      int queryType, unsigned long code, EnLogLevel level,
                                                      const Location& location) {
    // The helpers and the size line get the name from here, but the query line spells it out in
    // its format. Both must be changed together.
    const char* call = "getOssResInfoByIfIndex";
    const Line line{level, code, location};
    // Only built here; logCall runs it if the level is enabled. With the level off, none of the
    // lists is walked for the query.
    const auto asked = [&] {
        writeLog(line,
                 "PROXY_INTERFACE getOssResInfoByIfIndex called for User ID: %d, Device ID: %d, DLM Type: %d, "
                 "Query Type: %d.",
                 userId, devId, dlmType, queryType);
        logStResType(types, line);
        logResIds(call, resIds, line);
    };
    // The parameter is the Line that logCall makes, with level Debug. Passing the outer line
    // instead would write the records at the caller's level.
    logCall(call, results.size(), line, asked, [&](const Line& debug) { logOssResults(call, results, debug); });
}

void CProxyInterfaceLogger::logGetOssResInfoByNEId(int userId, int devId, const ResTypes& types,
                                                   const std::list<_StOssResIInfo>& results, int dlmType, int queryType,
                                                   unsigned long code, EnLogLevel level, const Location& location) {
    const char* call = "getOssResInfoByNEId";
    const Line line{level, code, location};
    // Like the query of getOssResInfoByIfIndex, but without resource IDs, because this call asks
    // for a whole device.
    const auto asked = [&] {
        writeLog(line,
                 "PROXY_INTERFACE getOssResInfoByNEId called for User ID: %d, Device ID: %d, DLM Type: %d, "
                 "Query Type: %d.",
                 userId, devId, dlmType, queryType);
        logStResType(types, line);
    };
    logCall(call, results.size(), line, asked, [&](const Line& debug) { logOssResults(call, results, debug); });
}

void CProxyInterfaceLogger::logGetResIdByIfIndex(int userId, int devId, const Texts& resIds, const ResTypes& types,
                                                 const std::list<_StResIdNamePair>& results, unsigned long code,
                                                 EnLogLevel level, const Location& location) {
    const char* call = "getResIdByIfIndex";
    const Line line{level, code, location};
    const auto asked = [&] {
        writeLog(line, "PROXY_INTERFACE getResIdByIfIndex called for User ID: %d, Device ID: %d.", userId, devId);
        logStResType(types, line);
        // The interface indexes arrive in resIds and are logged with the label "Res ID"; the
        // records show them again as strIfIndex.
        logResIds(call, resIds, line);
    };
    // These records have a type that only this call numbers and prints in this form, so the loop
    // is written here and not in a helper.
    logCall(call, results.size(), line, asked, [&](const Line& debug) {
        int number = 0;
        for (const auto& r : results)
            writeLog(debug,
                     "PROXY_INTERFACE getResIdByIfIndex Output lstResInfo Item %d. strIfIndex: %s, strResID: %s, "
                     "strResName: %s.",
                     ++number, r.strIfIndex.c_str(), r.strResID.c_str(), r.strResName.c_str());
    });
}

void CProxyInterfaceLogger::logGetResListByNeId(u32 resType, int userId, const ResTypes& types, int devId,
                                                const Resources& resources, unsigned long code, EnLogLevel level,
                                                const Location& location) {
    const Line line{level, code, location};
    // The resource type and the list of types are different things: the first is one number for
    // the call, the second gives a line with main and sub type per entry.
    const auto asked = [&] {
        writeLog(line, "PROXY_INTERFACE getResListByNeID called for Res Type: %u, User ID: %d, Device ID: %d.", resType,
                 userId, devId);
        logStResType(types, line);
    };
    // Resources are logged with the TDT's name as a field, because the query doesn't contain it.
    logCall("getResListByNeID", resources.size(), line, asked,
            [&](const Line& debug) { logStResourceKeyInfo(resources, debug); });
}

void CProxyInterfaceLogger::logGetResListByResType(u32 resType, int userId, const ResTypes& types,
                                                   const std::list<_stFilterCondition>& filters,
                                                   const Resources& resources, unsigned long code, EnLogLevel level,
                                                   const Location& location) {
    const char* call = "getResListByResType";
    const Line line{level, code, location};
    // Order matters for the reader: first the call with its user, then the types, then the
    // filters, which belong to the call named before them.
    const auto asked = [&] {
        writeLog(line, "PROXY_INTERFACE getResListByResType called for Res Type: %u, User ID: %d.", resType, userId);
        logStResType(types, line);
        logFilters(call, filters, line);
    };
    logCall(call, resources.size(), line, asked, [&](const Line& debug) { logStResourceKeyInfo(resources, debug); });
}

// Takes the same query as logGetResListByResType, plus the marker and total size of the answer,
// which describe the page within the whole result.
void CProxyInterfaceLogger::logGetPageResListByResType(u32 resType, int userId, const ResTypes& types,
                                                       const std::string& rspMarker, int totalSize,
                                                       const std::list<_stFilterCondition>& filters,
                                                       const Resources& resources, unsigned long code, EnLogLevel level,
                                                       const Location& location) {
    const char* call = "getPageResListByResType";
    const Line line{level, code, location};
    const auto asked = [&] {
        writeLog(line, "PROXY_INTERFACE getPageResListByResType called for Res Type: %u, User ID: %d.", resType,
                 userId);
        logStResType(types, line);
        logFilters(call, filters, line);
    };
    logCall(call, resources.size(), line, asked, [&](const Line& debug) {
        // Marker and total are part of the answer, so they are logged with the records. If the
        // page is empty and the caller's level enabled, logCall has returned before this, and the
        // total is not logged.
        writeLog(debug, "PROXY_INTERFACE rspMarker: %s, totalSize: %d", rspMarker.c_str(), totalSize);
        logStResourceKeyInfo(resources, debug);
    });
}

void CProxyInterfaceLogger::logGetResListByFdn(u32 resType, const std::string& tdt, const std::string& moc,
                                               const Texts& fdns, const Resources& resources, unsigned long code,
                                               EnLogLevel level, const Location& location) {
    const Line line{level, code, location};
    const auto asked = [&] {
        writeLog(line, "PROXY_INTERFACE getResListByFdn called for Res Type: %u, TDT: %s, MOC: %s.", resType,
                 tdt.c_str(), moc.c_str());
        // One line per FDN, at the caller's level, so a query with many names makes as many lines
        // even without debug mode.
        for (const auto& fdn : fdns) writeLog(line, "PROXY_INTERFACE getResListByFdn called for FDN: %s.", fdn.c_str());
    };
    // Uses the shorter logStResource, like enableResourceStatics; both queries already contain the
    // TDT.
    logCall("getResListByFdn", resources.size(), line, asked,
            [&](const Line& debug) { logStResource(resources, debug); });
}

void CProxyInterfaceLogger::logGetMembersByResId(u32 resType, const std::string& tdt, int userId,
                                                 const ResFilters& filters, const Resources& parents,
                                                 unsigned long code, EnLogLevel level, const Location& location) {
    // Doesn't use logCall, because parents and members are interleaved: each parent is followed by
    // its own members. The parents are logged even without debug mode.
    if (!CPMSLogger::isEnabled(level)) return;
    // Not const, unlike in the other functions, because the level changes in the loop below.
    Line line{level, code, location};
    writeLog(line, "PROXY_INTERFACE getMembersByResId called for Res Type: %u, User ID: %d, TDT: %s.", resType, userId,
             tdt.c_str());
    logStResFilter(filters, line);
    if (!logSize("getMembersByResId", parents.size(), line)) return;
    for (const auto& parent : parents) {
        writeLog(line,
                 "PROXY_INTERFACE getMembersByResId Parent resId - %s,mainType - %d, subType - %d, "
                 "pLstResMem.size() - %d.",
                 parent.resId.c_str(), parent.mainType, parent.subType, int(parent.lstResMem.size()));
        // Without debug mode, each parent leaves one line with the number of its members. With it,
        // the first parent is logged at the caller's level, and its members and all later parents
        // at Debug.
        if (!LogProcess::isDebugEnabled()) continue;
        line.level = Debug; // for the parents that follow too
        // Starts again for each parent: two parents with two members each give 1, 2, 1, 2.
        int number = 0;
        for (const auto& member : parent.lstResMem)
            writeLog(line,
                     "PROXY_INTERFACE getMembersByResId Member %dresId - %s, mainType - %d, subType - %d, "
                     "TdtName - %s, ResourceName - %s.",
                     ++number, member.resId.c_str(), member.mainType, member.subType, member.tdtName.c_str(),
                     member.resName.c_str());
    }
}

void CProxyInterfaceLogger::logGetResourceAttribute(u32 resType, const std::string& tdt, int userId,
                                                    const ResFilters& filters, int attrOperation,
                                                    const std::list<StResAttrPair>& attributes, unsigned long code,
                                                    EnLogLevel level, const Location& location) {
    // As in logGetRoleIDByDevID, query and results share the caller's level, so one check is
    // enough and debug mode makes no difference.
    if (!CPMSLogger::isEnabled(level)) return;
    const Line line{level, code, location};
    writeLog(line,
             "PROXY_INTERFACE getResourceAttribute called for Res Type: %u, User ID: %d, nAttrOperation: %d, "
             "TDT: %s",
             resType, userId, attrOperation, tdt.c_str());
    logStResFilter(filters, line);
    // The size line is the last one if the call failed or found no attributes.
    if (!logSize("getResourceAttribute", attributes.size(), line)) return;
    int number = 0;
    for (const auto& attribute : attributes)
        writeLog(line, "PROXY_INTERFACE getResourceAttribute Output %d ResourceId - %s, AttrValue - %s.", ++number,
                 attribute.resId.c_str(), attribute.attrValue.c_str());
}

void CProxyInterfaceLogger::logGetResListByResId(u32 resType, const std::string& tdt, int userId,
                                                 const ResFilters& filters, const Resources& resources,
                                                 unsigned long code, EnLogLevel level, const Location& location) {
    const Line line{level, code, location};
    const auto asked = [&] {
        writeLog(line, "PROXY_INTERFACE getResListByResId called for Res Type: %u, User ID: %d, TDT: %s", resType,
                 userId, tdt.c_str());
        // The filters carry the resource IDs that the call asks for, so they identify the query
        // more closely than the line before.
        logStResFilter(filters, line);
    };
    logCall("getResListByResId", resources.size(), line, asked,
            [&](const Line& debug) { logStResourceKeyInfo(resources, debug); });
}

void CProxyInterfaceLogger::logEnableResourceStatistics(u32 resType, const std::string& tdt, int userId,
                                                        const ResFilters& filters, const Resources& resources,
                                                        unsigned long code, EnLogLevel level,
                                                        const Location& location) {
    // The call's name in the log is enableResourceStatics, unlike the function's name here. Search
    // the log for that spelling.
    const Line line{level, code, location};
    const auto asked = [&] {
        writeLog(line, "PROXY_INTERFACE enableResourceStatics called for Res Type: %u, User ID: %d, TDT: %s", resType,
                 userId, tdt.c_str());
        logStResFilter(filters, line);
    };
    // The resources are those that the call returned; the ones asked for are in the filters.
    logCall("enableResourceStatics", resources.size(), line, asked,
            [&](const Line& debug) { logStResource(resources, debug); });
}

void CProxyInterfaceLogger::logGetResListByNeIdList(u32 resType, int userId, const ResTypes& types,
                                                    const std::list<int>& devIds,
                                                    const std::list<_stFilterCondition>& filters,
                                                    const Resources& resources, unsigned long code, EnLogLevel level,
                                                    const Location& location) {
    const char* call = "getResListByNeIdList";
    const Line line{level, code, location};
    // Writes the devices between types and filters, one line each. Neither the device nor the type
    // lines name the call, so they have to stay behind the query line.
    const auto asked = [&] {
        writeLog(line, "PROXY_INTERFACE getResListByNeIdList called for Res Type: %u, User ID: %d.", resType, userId);
        logStResType(types, line);
        logDeviceIDList(devIds, line);
        logFilters(call, filters, line);
    };
    logCall(call, resources.size(), line, asked, [&](const Line& debug) { logStResourceKeyInfo(resources, debug); });
}

void CProxyInterfaceLogger::logGetUnmonitorResListByResType(u32 resType, int userId, const ResTypes& types,
                                                            const std::list<int>& devIds,
                                                            const std::list<StFilterCondition>& filters,
                                                            const std::string& reqMarker, int limit,
                                                            const Resources& resources, const std::string& rspMarker,
                                                            int totalSize, const std::string& tdt, unsigned long code,
                                                            EnLogLevel level, const Location& location) {
    const Line line{level, code, location};
    // Unlike logGetPageResListByResType, this puts the answer's marker and total size in the query
    // line, so they are logged at the caller's level even if the page is empty.
    const auto asked = [&] {
        writeLog(line,
                 "PROXY_INTERFACE getUnmonitorResListByResType called forRes Type: %u, User ID: %d, TDT: %s, "
                 "reqMarker: %s, limit: %d, rspMarker: %s, totalSize: %d,",
                 resType, userId, tdt.c_str(), reqMarker.c_str(), limit, rspMarker.c_str(), totalSize);
        logStResType(types, line);
        logDeviceIDList(devIds, line);
        // These conditions have another type than the ones logFilters takes, with an operator and
        // a value type, so they are written out here.
        for (const auto& filter : filters)
            writeLog(line,
                     "PROXY_INTERFACE getUnmonitorResListByResType called withiLogicOperType: %d, "
                     "eFilterConditionType: %d, strKey: %s, strValue: %s, iValueType:%d.",
                     filter.iLogicOperType, filter.eFilterConditionType, filter.strKey.c_str(), filter.strValue.c_str(),
                     filter.iValueType);
    };
    // The size is that of the returned page; the total in the query line may be larger than that.
    logCall("getUnmonitorResListByResType", resources.size(), line, asked,
            [&](const Line& debug) { logStResourceKeyInfo(resources, debug); });
}

void CProxyInterfaceLogger::logGetMenuFun(u32 resType, const std::string& tdt,
                                          const std::vector<std::string>& conditions, const std::string& function,
                                          const StructMibParamMenu& menu, unsigned long code, EnLogLevel level,
                                          const Location& location) {
    // Can't use logCall, which would take an empty list for a failure and stop. Here only the code
    // decides between the two prefixes.
    if (const Line line{level, code, location}; CPMSLogger::isEnabled(level)) {
        writeLog(line, "PROXY_INTERFACE getMenuFun called for Res Type: %u, TDT: %s, Function name: %s.", resType,
                 tdt.c_str(), function.c_str());
        logLstCondition(conditions, line);
        // Gives the sizes only; the texts and items follow in debug mode.
        writeLog(line, "%s getMenuFun Output Menu Name: %s, Parent: %s, lstMenuText size: %d, lstItem size: %d.",
                 code == 0 ? Ok : Failed, menu.strMenuName.c_str(), menu.strParent.c_str(),
                 int(menu.lstMenuText.size()), int(menu.lstItem.size()));
        if (code != 0) return; // an empty menu is an answer
    }
    // Also reached when the caller's level is off, and then whatever the code is, as in logCall.
    if (!LogProcess::isDebugEnabled()) return;
    const Line debug{Debug, code, location};
    // Repeats name and parent at Debug, because the line above is missing if the caller's level is
    // off.
    writeLog(debug, "PROXY_INTERFACE getMenuFun Output Menu Name: %s, Parent: %s.", menu.strMenuName.c_str(),
             menu.strParent.c_str());
    logLstMenuText(menu.lstMenuText, debug);
    // The items are numbered separately from the menu texts, both from 1.
    logLstItem(menu.lstItem, debug);
}

void CProxyInterfaceLogger::logGetResIdByIfName(u32 resType, const std::string& tdt, int userId,
                                                const std::list<stNEResName>& names,
                                                const std::list<stNEResIdNamePair>& results, unsigned long code,
                                                EnLogLevel level, const Location& location) {
    const Line line{level, code, location};
    const auto asked = [&] {
        writeLog(line, "PROXY_INTERFACE getResIdByIfName called for Res Type ID: %u, User ID: %d, TDT Name: %s.",
                 resType, userId, tdt.c_str());
        // Each name is logged with its device, because one query may ask for interfaces of several
        // devices.
        logStNeResName(names, line);
    };
    // The records are not numbered, since device ID and resource name identify them. A name
    // without an answer shows only as a gap between the query's lines and these.
    logCall("getResIdByIfName", results.size(), line, asked, [&](const Line& debug) {
        for (const auto& r : results)
            writeLog(debug, "PROXY_INTERFACE getResIdByIfName Output for Device ID: %d, Res ID: %s, Res Name: %s.",
                     r.devId, r.resId.c_str(), r.resName.c_str());
    });
}

void CProxyInterfaceLogger::logGetResListByNeIds(u32 resType, int userId, const std::string& tdt, const ResTypes& types,
                                                 const std::list<int>& devIds,
                                                 const std::list<_stResTypeComplexFilterCond>& filters,
                                                 const Resources& resources, unsigned long code, EnLogLevel level,
                                                 const Location& location) {
    const Line line{level, code, location};
    // Here the TDT is part of the query line, which logGetResListByNeIdList leaves out. The two
    // also take different filter types, hence the separate helper.
    const auto asked = [&] {
        writeLog(line, "PROXY_INTERFACE getResListByNeIDs called for Res Type: %u, User ID: %d, TDT: %s", resType,
                 userId, tdt.c_str());
        logStResType(types, line);
        logDeviceIDList(devIds, line);
        logStResTypeComplexFilterCond(filters, line);
    };
    // The name is spelled with a capital D, as in the query and filter lines, so that one search
    // finds all of them.
    logCall("getResListByNeIDs", resources.size(), line, asked,
            [&](const Line& debug) { logStResourceKeyInfo(resources, debug); });
}

void CProxyInterfaceLogger::logGetResIdByIndex(int devId, const std::list<std::list<StMibIndexResAttrPair>>& indexes,
                                               const std::list<_StResIdNamePair>& results, unsigned long code,
                                               EnLogLevel level, const Location& location) {
    const Line line{level, code, location};
    // The query consists of the index lines alone. If the list of indexes is empty, the size line
    // is the first trace of the call.
    logCall(
        "getResIdByIndex", results.size(), line, [&] { logOneResIndex(indexes, devId, line); },
        [&](const Line& debug) {
            // The results don't say which index they belong to, so they can only be matched by the
            // interface index and name in them.
            for (const auto& r : results)
                writeLog(debug, "PROXY_INTERFACE getResIdByIndex Output Res ID: %s, Res Name: %s, IfIndex: %s.",
                         r.strResID.c_str(), r.strResName.c_str(), r.strIfIndex.c_str());
        });
}

// Logs just the query: no line tells how many elements were returned, and there is no output in
// debug mode beyond that.
void CProxyInterfaceLogger::logGetCollectSideNEList(u32 resType, const std::string&, int userId, const StResType& type,
                                                    const std::list<StructNeInfo>&, unsigned long code,
                                                    EnLogLevel level, const Location& location) {
    if (!CPMSLogger::isEnabled(level)) return;
    const Line line{level, code, location};
    writeLog(line, "PROXY_INTERFACE getCollectSideNELIst called for Res Type: %u, User ID: %d.", resType, userId);
    // Wraps the single type in a temporary list, which lives until the call returns, so that the
    // shared helper can be used.
    logStResType({type}, line);
}
