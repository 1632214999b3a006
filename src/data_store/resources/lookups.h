#pragma once

#include "dbgate/dbgate.h"
#include "messages/qpfmpms.h"
#include "zarvo_sdk/types.h"
#include <compare>
#include <list>
#include <map>
#include <string>

struct StInstResIDInfo { // a resource that a template collects
    std::string strResID;
    long lResTypeId = 0;
    int nGranularity = 0;
    long lIndicatorGrpID = 0;
    friend auto operator<=>(const StInstResIDInfo&, const StInstResIDInfo&) = default;
};

namespace ZARVO_API CDBCollectionTableInterface {

u32 getTDTNameByDeviceTypeID(u32 devTypeId, std::string& tdtName, dao::CSqlSession&);
u32 getTDTNameByDeviceTypeIDList(const std::list<u16>& devTypeIds, dao::CSqlSession&,
                                 std::map<u16, std::string>& names);

// Returns the groups of some indicators, in order of appearance, and the indicators of each group.
u32 getIndiGroupAndIndiMap(const std::list<u32>& indiIds, std::map<u32, std::list<u32>>& byGroup, dao::CSqlSession&,
                           std::list<u32>& indiGroupIds);

// For outside callers.
u32 GetPMStaticData(std::list<qpfmpms::QAsnPMStaticData>&);
u32 getTemplateIdBasedOnResID(const StInstResIDInfo&, long& templateId); // -1: none
void loadResIdToTemplateIdMapFromDB(std::map<StInstResIDInfo, long>& templateIds);

} // namespace CDBCollectionTableInterface

using CDBCollectionTableInterface::getTDTNameByDeviceTypeID;

namespace CDBUtility {

u32 getResIdListByLogicIds(const std::list<long>& logicIds, std::list<std::string>& resIds);
u32 getDeviceIdsandResourceIdMap(const std::list<std::string>& resIds, std::map<u32, std::list<std::string>>& byDevice);

} // namespace CDBUtility
