/*
 * Declares the lookups for indicator groups by id, by resource type and by role. They return a
 * result code and fill the caller's containers, except for the role test, which returns its answer
 * directly.
 */
#pragma once

#include "common/indicator_records.h"
#include "zarvo_sdk/export.h"
#include <list>
#include <map>

// Descriptions of indicator groups. Results are added to the caller's containers.
namespace ZARVO_API CDBStaticInfoInterfaceMgr {

u32 getIndiGroupInfoByIndiGroupID(u32 indiGroupId, StIndicatorGroupInfo&); // other members are not changed
// Sorts the ids and removes repeats in the list that is passed in, so the caller must not rely on
// its order afterwards.
u32 getIndiGroupInfoByIndiGroupIDList(std::list<u32>& indiGroupIds, std::map<u32, StIndicatorGroupInfo>&);
u32 getIndiGroupInfoListByResTypeID(u32 resTypeId, std::list<StIndicatorGroupInfo>&);
u32 getIndiGroupInfoListByResTypeID_RoleID(u32 resTypeId, u32 roleId, std::list<StIndicatorGroupInfo>&);
u32 getProtocolList4IndicatorGroup(const std::list<int>& indiGroupIds, std::map<int, std::list<int>>& protocols);
// C linkage exports the plain name, so this function cannot be overloaded.
extern "C" bool isIndiRoleSupportedByResTypeID(u32 resTypeId);

// For outside callers.
u32 getIndiGroupIDListByResTypeID(u32 resTypeId, std::list<u32>& indiGroupIds);

} // namespace CDBStaticInfoInterfaceMgr

using CDBStaticInfoInterfaceMgr::getIndiGroupInfoByIndiGroupID;
using CDBStaticInfoInterfaceMgr::getIndiGroupInfoByIndiGroupIDList;
using CDBStaticInfoInterfaceMgr::getIndiGroupInfoListByResTypeID;
using CDBStaticInfoInterfaceMgr::getIndiGroupInfoListByResTypeID_RoleID;
using CDBStaticInfoInterfaceMgr::getProtocolList4IndicatorGroup;
using CDBStaticInfoInterfaceMgr::isIndiRoleSupportedByResTypeID;
