#pragma once

#include "common/indicator_records.h"
#include "zarvo_sdk/export.h"
#include <list>
#include <map>

// Descriptions of indicators. Results are added to the caller's containers.
namespace ZARVO_API CDBStaticInfoInterfaceMgr {

extern "C" {
u32 getIndiInfoByIndiID(u32 indiId, StructIndicatorInfo&);
// Support type: 0 all; 1 data, 2 thresholds, 4 real-time.
u32 getIndiListByIndiGroupID(u32 indiGroupId, std::list<StructIndicatorInfo>&, int supportType);
// The indicators that a device type delivers for a resource type.
u32 getIndiListByIndiGroupIDs(u32 indiGroupId, std::list<StructIndicatorInfo>&, int mainType, int subType,
                              u16 devTypeId, EnCollectorType protocol);
}
u32 getIndiInfoByIndiIDList(std::list<u32>& indiIds, std::map<u32, StructIndicatorInfo>&);
u32 getIndiListByResTypeID(u32 resTypeId, std::list<StructIndicatorInfo>&, bool baseStatement = false);
u32 fillIndiInfo(u32 resTypeId, u32 roleId, std::map<u32, std::list<StructIndicatorInfo>>& byGroup);

} // namespace CDBStaticInfoInterfaceMgr

using CDBStaticInfoInterfaceMgr::fillIndiInfo;
using CDBStaticInfoInterfaceMgr::getIndiInfoByIndiID;
using CDBStaticInfoInterfaceMgr::getIndiInfoByIndiIDList;
using CDBStaticInfoInterfaceMgr::getIndiListByIndiGroupID;
using CDBStaticInfoInterfaceMgr::getIndiListByIndiGroupIDs;
using CDBStaticInfoInterfaceMgr::getIndiListByResTypeID;
