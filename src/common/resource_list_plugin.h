#pragma once

#include "common/resource_list.h"
#include "zarvo_sdk/export.h"

using u64 = std::uint64_t;

// What the plug-ins that list resources offer to those who open them by name: pm_resource_proxy everything but
// getCollectSideNEList, pm_oam_resources a part. Both export the same names, so each is opened with RTLD_LOCAL.
//
// Any number of threads may ask at once. Results are added to the lists, with the records found before a failure. The
// code is 0, also when nothing is found, one of these, or that of a service that was asked. Nothing is thrown.
enum : u64 {
    RES_PROXY_ERR_INVALID_PARAM = 1111110000,
    RES_PROXY_ERR_NOT_SUPPORT = 1111110001,
    RES_PROXY_ERR_QUERY_FAILED = 1111110002,
    RES_PROXY_ERR_NO_ACCESS = 1111110003, // it is not known which devices the user may manage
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
// A page of the inventory's size. Markers: "0" asks for the first page, "" comes with the last.
ZARVO_API u64 getPageResListByResType(int userId, const std::list<StResType>&, const std::list<_stFilterCondition>&,
                                      const std::string& reqMarker, const int& limit, std::list<stResourceKeyInfo>&,
                                      std::string& rspMarker, int& totalSize);
// Markers count the links: "0" is the first one.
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
