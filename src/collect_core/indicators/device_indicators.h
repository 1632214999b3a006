#pragma once

#include "common/indicator_records.h"
#include "dbgate/dbgate.h"
#include <compare>
#include <map>
#include <string>
#include <utility>
#include <vector>

struct StTDTResType {
    int nMainTypeID = 0, nSubTypeID = -1; // -1: any
    std::string strTDTName;
    auto operator<=>(const StTDTResType&) const = default;
};

// Simple queries on the static configuration, and how device types change their indicators.
namespace ZARVO_API CDBConfigReaderInterface {

u32 fillDevIndicator(std::vector<StructIndicatorInfo>&, const _stDevVersion&); // rc::NoRows: nothing matches the device

u32 getPMsResTypebyMainTypeSubType(int& resType, int mainType, int subType);
u32 getResTypeIDByTDTResTypeInfo(const StTDTResType&, u32& resTypeId, dao::CSqlSession&);
u32 getResTypeIdbyIndiGrpID(u32 indiGrpId, u32& resTypeId);
u32 loadIndiIDALarmIDMap(std::map<std::pair<u32, u32>, u32>& alarmIds); // by indicator and kind, which is always 2

u32 checkIfResTypeIDTypeCasted(dao::CSqlSession&, u32 resTypeId, bool& isCast);
u32 getInternalDeviceInfo(dao::CSqlSession&, u32 neId, u32& devTypeId, std::string& devVersion);

// For outside callers.
u32 getIndiGroupIdByIndiID(u32 indiId, u32& indiGrpId);
bool isSupportNegativeIndicator(u32 indiId, u32 indiGrpId);

} // namespace CDBConfigReaderInterface

using CDBConfigReaderInterface::getPMsResTypebyMainTypeSubType;
