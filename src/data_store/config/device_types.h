/*
 * Declares the lookups and writers for device types and the small records they fill. Results come
 * back through reference parameters, and the return value is a result code. The using lines at the
 * end make the functions for internal callers usable without the namespace; those for outside
 * callers need it.
 */
#pragma once

#include "common/device_records.h"
#include "common/result_codes.h"
#include "zarvo_sdk/export.h"
#include <list>
#include <map>
#include <string>

struct oStDevTDTInfo {
    std::string strTDTName, strDevTypeName;
};
struct _stTDTResourceType {
    u32 ulResTypeID = 0, ulMainType = 0, ulSubType = 0;
};

// Device types, their categories (TDT names), and types that are treated as another type.
namespace ZARVO_API CDBStaticInfoInterfaceMgr {

u32 getTDTNameListByResTypeID(u32 resTypeId, std::list<std::string>& names);
u32 getTDTNameList(std::map<u32, std::list<std::string>>& names);
// Chosen by the value type of the map. This one holds a single record per device type, the other a
// list of names per id.
u32 getTDTNameList(std::map<u32, oStDevTDTInfo>& byDeviceType);
u32 getTDTResTypeByResTypeID(u32 resTypeId, std::list<_stTDTResourceType>& types);
u32 getMxuSupportedTDTList(std::list<std::string>& names);

u32 getDeviceMappingInfo(u32 devTypeId, u32& mappedDevTypeId); // rc::NoRows: none
Result keepDeviceMappingInfo(const std::map<u32, StructDevTypeInfo>&);

// For outside callers.
u32 getTechDevTeamNameByResType(u32 resTypeId, std::list<std::string>& names);
// Keys are device type ids, values their names.
u32 getSupportedDevTypesByTDTList(const std::list<std::string>& tdtNames, std::map<u32, std::string>& devTypeNames);
u32 getInstanceMap(std::map<std::pair<u32, int>, int>& countByGroupAndPeriod, int collectionType);
Result keepNeAdaptMappingInfo(const std::map<u32, StDevTypeDetailVerInfo>&);

} // namespace CDBStaticInfoInterfaceMgr

using CDBStaticInfoInterfaceMgr::getDeviceMappingInfo;
using CDBStaticInfoInterfaceMgr::getMxuSupportedTDTList;
using CDBStaticInfoInterfaceMgr::getTDTNameList;
using CDBStaticInfoInterfaceMgr::getTDTNameListByResTypeID;
using CDBStaticInfoInterfaceMgr::getTDTResTypeByResTypeID;
using CDBStaticInfoInterfaceMgr::keepDeviceMappingInfo;
