#pragma once

#include "common/resource_list.h"
#include "zarvo_sdk/export.h"

using u64 = std::uint64_t;

// The functions of the plug-ins that list resources, for callers that open them by name. pm_resource_proxy exports all
// of them except getCollectSideNEList, pm_oam_resources only some. Both export the same names, so open each with
// RTLD_LOCAL.
//
// They are thread-safe. Results are appended to the lists, including records found before a failure. They return 0
// (also if nothing was found), one of these codes, or the code of the service that was queried. They never throw.
enum : u64 {
    RES_PROXY_ERR_INVALID_PARAM = 1111110000,
    RES_PROXY_ERR_NOT_SUPPORT = 1111110001,
    RES_PROXY_ERR_QUERY_FAILED = 1111110002,
    RES_PROXY_ERR_NO_ACCESS = 1111110003, // the devices that the user may manage are unknown
    RES_PROXY_ERR_FILTER_OPERATOR = 1111110006,
};

extern "C" {
ZARVO_API u64 getResourceAttribute(int userId, const std::list<StructResFilter>&, int attrOperation,
                                   std::list<StResAttrPair>&);
ZARVO_API u64 getResListByResID(int userId, const std::list<StructResFilter>&, std::list<stResourceKeyInfo>&);
ZARVO_API u64 getResListByNeID(int userId, const std::list<StResType>&, u32 neId, std::list<stResourceKeyInfo>&);
ZARVO_API u64 getResListByNeIDList(int userId, const std::list<StResType>&, const std::list<int>& neIds,
                                   const std::list<_stFilterCondition>&, std::list<stResourceKeyInfo>&);
ZARVO_API u64 getResListByResType(int userId, const std::list<StResType>&, const std::list<_stFilterCondition>&,
                                  std::list<stResourceKeyInfo>&);
// Returns one page of the inventory. Markers: pass "0" for the first page; "" is returned with the last one.
ZARVO_API u64 getPageResListByResType(int userId, const std::list<StResType>&, const std::list<_stFilterCondition>&,
                                      const std::string& reqMarker, const int& limit, std::list<stResourceKeyInfo>&,
                                      std::string& rspMarker, int& totalSize);
// Here the markers are positions in the list of links: "0" is the first one.
ZARVO_API u64 getUnMonitorResListByResType(int userId, const std::list<StResType>&, const std::list<int>& neIds,
                                           const std::list<StFilterCondition>&, const std::string& reqMarker,
                                           const int& limit, std::list<stResourceKeyInfo>&, std::string& rspMarker,
                                           int& totalSize);
ZARVO_API u64 getResListByFdn(const std::string& moc, const std::list<std::string>& fdns,
                              std::list<stResourceKeyInfo>&);
ZARVO_API u64 getMembersByResId(int userId, const std::list<StructResFilter>&, std::list<stResourceKeyInfo>&);
ZARVO_API u64 getCollectSideNEList(int userId, const StResType&, std::list<StructNeInfo>&);
// Menus for the parameters of a measurement.
ZARVO_API u64 getRmepFun(int resTypeId, const std::string& tdtName, const std::vector<std::string>& conditions,
                         StructMibParamMenu&);
ZARVO_API u64 getMAFun(int resTypeId, const std::string& tdtName, const std::vector<std::string>& conditions,
                       StructMibParamMenu&);
}
