/*
 * Declares one logging function for each resource-list call, so a plug-in makes a single call once
 * its result is known. The arguments carry the request, whatever came back, the result code and
 * the level, and the last one gives the place in the code. Text, lists and structures come in as
 * const references, so logging cannot change what the plug-in returns. No object or setup call is
 * involved here. The argument order differs between functions, so check each declaration before
 * copying a call.
 */
#pragma once

#include "common/resource_list.h"
#include "loggers/pms_logger.h"

// Logs calls of the resource-list plug-ins: the parameters, the number of results and, at debug level, each result.
namespace ZARVO_API CProxyInterfaceLogger {

using Texts = std::list<std::string>;
using ResTypes = std::list<StResType>;
using Resources = std::list<stResourceKeyInfo>;
using ResFilters = std::list<StructResFilter>;
using Location = LocationInfo;

// resType and userId are both integers that convert silently, so a call with the two swapped still
// compiles. The same holds wherever they stand side by side below.
void logGetRoleIDByDevID(u32 resType, int userId, const std::string& tdt, const std::list<_stDevInfo>& devices,
                         unsigned long code, EnLogLevel level, const Location& = std::source_location::current());
// userId and devId are neighbouring ints, and so are dlmType and queryType. The compiler accepts
// either pair in the wrong order.
void logGetOssResInfoByIfIndex(int userId, int devId, const Texts& resIds, const ResTypes& types,
                               const std::list<_StOssResIInfo>& results, int dlmType, int queryType, unsigned long code,
                               EnLogLevel level, const Location& = std::source_location::current());
// Differs from logGetOssResInfoByIfIndex only in having no resIds argument, which makes a mix-up
// of the two a compile error.
void logGetOssResInfoByNEId(int userId, int devId, const ResTypes& types, const std::list<_StOssResIInfo>& results,
                            int dlmType, int queryType, unsigned long code, EnLogLevel level,
                            const Location& = std::source_location::current());
void logGetResIdByIfIndex(int userId, int devId, const Texts& resIds, const ResTypes& types,
                          const std::list<_StResIdNamePair>& results, unsigned long code, EnLogLevel level,
                          const Location& = std::source_location::current());
void logGetResListByNeId(u32 resType, int userId, const ResTypes& types, int devId, const Resources& resources,
                         unsigned long code, EnLogLevel level, const Location& = std::source_location::current());
// The default location is evaluated where the call is written. A helper that wraps one of these
// functions has to accept a Location and pass it on, otherwise the log names the helper and not
// its caller.
void logGetResListByResType(u32 resType, int userId, const ResTypes& types,
                            const std::list<_stFilterCondition>& filters, const Resources& resources,
                            unsigned long code, EnLogLevel level, const Location& = std::source_location::current());
// rspMarker and totalSize come before filters here, while logGetUnmonitorResListByResType takes
// them after resources.
void logGetPageResListByResType(u32 resType, int userId, const ResTypes& types, const std::string& rspMarker,
                                int totalSize, const std::list<_stFilterCondition>& filters, const Resources& resources,
                                unsigned long code, EnLogLevel level,
                                const Location& = std::source_location::current());
// Takes no userId, and tdt and moc are neighbouring strings that can be swapped unnoticed.
void logGetResListByFdn(u32 resType, const std::string& tdt, const std::string& moc, const Texts& fdns,
                        const Resources& resources, unsigned long code, EnLogLevel level,
                        const Location& = std::source_location::current());
// Has the same parameter types in the same order as logGetResListByResId and
// logEnableResourceStatistics. Calling the wrong one of the three compiles, so only the function
// name keeps their log entries apart.
void logGetMembersByResId(u32 resType, const std::string& tdt, int userId, const ResFilters& filters,
                          const Resources& parents, unsigned long code, EnLogLevel level,
                          const Location& = std::source_location::current());
void logGetResourceAttribute(u32 resType, const std::string& tdt, int userId, const ResFilters& filters,
                             int attrOperation, const std::list<StResAttrPair>& attributes, unsigned long code,
                             EnLogLevel level, const Location& = std::source_location::current());
void logGetResListByResId(u32 resType, const std::string& tdt, int userId, const ResFilters& filters,
                          const Resources& resources, unsigned long code, EnLogLevel level,
                          const Location& = std::source_location::current());
void logEnableResourceStatistics(u32 resType, const std::string& tdt, int userId, const ResFilters& filters,
                                 const Resources& resources, unsigned long code, EnLogLevel level,
                                 const Location& = std::source_location::current());
void logGetResListByNeIdList(u32 resType, int userId, const ResTypes& types, const std::list<int>& devIds,
                             const std::list<_stFilterCondition>& filters, const Resources& resources,
                             unsigned long code, EnLogLevel level, const Location& = std::source_location::current());
// Here tdt follows totalSize instead of standing near the front. The filters are declared with
// StFilterCondition, whereas logGetResListByResType and logGetPageResListByResType use
// _stFilterCondition.
void logGetUnmonitorResListByResType(u32 resType, int userId, const ResTypes& types, const std::list<int>& devIds,
                                     const std::list<StFilterCondition>& filters, const std::string& reqMarker,
                                     int limit, const Resources& resources, const std::string& rspMarker, int totalSize,
                                     const std::string& tdt, unsigned long code, EnLogLevel level,
                                     const Location& = std::source_location::current());
// conditions is a vector, so a Texts list cannot be passed directly. The outcome is one menu
// structure and not a list.
void logGetMenuFun(u32 resType, const std::string& tdt, const std::vector<std::string>& conditions,
                   const std::string& function, const StructMibParamMenu& menu, unsigned long code, EnLogLevel level,
                   const Location& = std::source_location::current());
// Names and results use the stNE types, not the _StResIdNamePair that logGetResIdByIfIndex and
// logGetResIdByIndex take.
void logGetResIdByIfName(u32 resType, const std::string& tdt, int userId, const std::list<stNEResName>& names,
                         const std::list<stNEResIdNamePair>& results, unsigned long code, EnLogLevel level,
                         const Location& = std::source_location::current());
// Unlike logGetResListByNeIdList, this takes a tdt before the types, and its filters are
// _stResTypeComplexFilterCond.
void logGetResListByNeIds(u32 resType, int userId, const std::string& tdt, const ResTypes& types,
                          const std::list<int>& devIds, const std::list<_stResTypeComplexFilterCond>& filters,
                          const Resources& resources, unsigned long code, EnLogLevel level,
                          const Location& = std::source_location::current());
// The outer list holds groups of attribute pairs, one inner list per group. Neither a resource
// type nor a user is passed.
void logGetResIdByIndex(int devId, const std::list<std::list<StMibIndexResAttrPair>>& indexes,
                        const std::list<_StResIdNamePair>& results, unsigned long code, EnLogLevel level,
                        const Location& = std::source_location::current());
void logGetCollectSideNEList(u32 resType, const std::string& tdt, int userId, const StResType& type,
                             const std::list<StructNeInfo>& nes, unsigned long code, EnLogLevel level,
                             const Location& = std::source_location::current());

} // namespace CProxyInterfaceLogger
