#pragma once

#include "common/result_codes.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"
#include <list>
#include <string>

struct structKPIData { // the key of a row
    long lLogicId = 0, lTemplateId = 0;
};
struct structKPIIndicatorColumnInfo {
    u32 ulUserID = 0, ulPMSResTypeID = 0;
    int nIndicatorID = 0, nIndicatorGrpID = 0;
    std::string strIndiName, strValUnit;
    u32 ulIndiDataType = 0;
    std::string strIndiTBLColName;
};
struct structKPIIndicatorInfo {
    std::string strIndiTBLColName, strIndiValue;
};

// The tables with the latest values of resource types that have KPI indicators. They have a row for each resource and
// template, and a column for each indicator. Missing tables are created on first use, with the resources that are
// already monitored.
namespace ZARVO_API CKPIIndicatorMgrInterface {

u32 init();

bool isKPIIndiSupportedByResType(u32 resTypeId);
bool IsKPISupportForIndiGroup(u32 indiGroupId);
u32 getKPIIndiDataTableName(std::string& table, u32 resTypeId);

Result addResToKPIIndiDataTable(const std::list<structKPIData>&, u32 resTypeId);
Result removeResFromKPIIndiDataTable(const std::list<structKPIData>&, u32 resTypeId);
Result resetKPIIndiValueForResource(const std::list<structKPIData>&, u32 resTypeId);
u32 getKPIDataForCustKPIColumns(std::list<structKPIIndicatorInfo>&, const std::list<structKPIIndicatorColumnInfo>&,
                                u32 logicId);

} // namespace CKPIIndicatorMgrInterface

using CKPIIndicatorMgrInterface::getKPIIndiDataTableName;
using CKPIIndicatorMgrInterface::IsKPISupportForIndiGroup;
inline constexpr auto& isKPIIndiSupported = CKPIIndicatorMgrInterface::isKPIIndiSupportedByResType;
inline constexpr auto& addResourceToKPIIndiDataTable = CKPIIndicatorMgrInterface::addResToKPIIndiDataTable;
inline constexpr auto& removeResourceFromKPIIndiDataTable = CKPIIndicatorMgrInterface::removeResFromKPIIndiDataTable;
inline constexpr auto& resetResourceForKPIIndiDataTable = CKPIIndicatorMgrInterface::resetKPIIndiValueForResource;
inline constexpr auto& getKPIIndiDataForCustKPIColumns = CKPIIndicatorMgrInterface::getKPIDataForCustKPIColumns;
