#pragma once

#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"
#include <list>
#include <map>
#include <set>
#include <string>

struct StructRoleInfo {
    int nRoleID = 0;
    std::string strRoleName;
};
struct StructResTypeMember {
    std::string strName;
    u32 ulResTypeID = 0, ulMemberAttr = 0;
    std::list<StructResTypeMember> lstSubMember; // the members of this member
};
struct StructResourceType {
    std::string strName, strText1, strText2, strText3;
    std::list<StructResTypeMember> lstMember;
    std::list<std::string> lstTDTName;
    std::list<StructRoleInfo> lstRole;
    u32 ulResTypeID = 0;
    int nAttr1 = 0, nAttr2 = 0, nAttr3 = 0, nAttr5 = 0, nAttr6 = -1;
    int nAttr4 = 0; // for callers; the database has no value for it
    int nGenerationPolicy = -1;
    int nAttr7 = 0, nAttr8 = 0, nAttr9 = 0;
    int nTmplSupportStyle = 1, nDefaultTmplSupportStyle = 0, nTmplSupportStyle2 = 0;
    int nIndiRoleSupported = 0;
};

// Resource types with their members and roles. Results are added to the caller's containers.
namespace ZARVO_API CDBStaticInfoInterfaceMgr {

u32 getResTypeNameByResType(const std::list<int>& resTypeIds, std::map<int, std::string>& names);
u32 getDestActivInfobyResTypeID(u32 resTypeId, int& value);

// The complete description. If there are no TDT names, the record is filled anyway, and rc::NoRows is returned.
u32 getResourceTypeInfoByResTypeID(u32 resTypeId, StructResourceType&, u32 role = 0);
// Only its own values and members. With the filter, some members are returned without their own members.
u32 getResourceTypeInfoByResTypeID(u32 resTypeId, std::list<StructResourceType>&, bool applyMemberFilter);

u32 getMemberResourceID(unsigned long resTypeId, std::list<int>& memberIds);
extern "C" u32 getMemberResourceIDForNETmpl(unsigned long resTypeId, std::list<int>& memberIds);
u32 GetMemberTypeIDByResTypeLst(std::list<int>& resTypeIds, std::list<int>& memberTypeIds);

} // namespace CDBStaticInfoInterfaceMgr

using CDBStaticInfoInterfaceMgr::getDestActivInfobyResTypeID;
using CDBStaticInfoInterfaceMgr::getMemberResourceID;
using CDBStaticInfoInterfaceMgr::getMemberResourceIDForNETmpl;
using CDBStaticInfoInterfaceMgr::GetMemberTypeIDByResTypeLst;
using CDBStaticInfoInterfaceMgr::getResourceTypeInfoByResTypeID;
using CDBStaticInfoInterfaceMgr::getResTypeNameByResType;

// The resource types that the deployed services measure; empty: all types. `display` describes their purpose in the
// log.
std::set<int> deployedResTypes(const char* display);
