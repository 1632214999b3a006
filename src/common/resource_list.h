/*
 * Carries the conditions, identities and results of resource queries as plain records without
 * checks of their own. Strings and lists are held by value, so a copy shares nothing with its
 * source, and numbers start at 0.
 */
#pragma once

#include "zarvo_sdk/types.h"
#include <list>
#include <string>
#include <vector>

struct _stExtAttr {
    std::string strKey, strValue;
};
struct StResType {
    int mainType = 0, subType = 0;
};
struct StructResFilter {
    int mainType = 0, subType = 0;
    std::string resId;
    int neId = 0;
};
struct StResAttrPair {
    std::string resId, attrValue;
};
struct StMibIndexResAttrPair {
    std::string mibIndex, attrValue;
};
struct _StResIdNamePair {
    std::string strIfIndex, strResID, strResName;
};
struct _stFilterCondition {
    std::string strAttrKey, strFilterValue;
};
struct StFilterCondition {
    int iLogicOperType = 0, eFilterConditionType = 0;
    std::string strKey, strValue;
    int iValueType = 0;
};
struct stResourceKeyInfo {
    u32 devId = 0;
    std::string tdtName, resId, resName;
    int mainType = 0, subType = 0;
    // The element type is the record itself, which is still incomplete here. std::list permits
    // that, but not every container does. Copying a link copies its members too.
    std::list<stResourceKeyInfo> lstResMem; // members of a link
    std::list<_stExtAttr> lstExtAttr;
    // Compares the text of resId alone: "10" sorts before "9", and a std::set keeps one of two
    // records with equal resId even if devId differs.
    friend bool operator<(const stResourceKeyInfo& a, const stResourceKeyInfo& b) { return a.resId < b.resId; }
};
struct _stResTypeComplexFilterCond {
    std::string strAttrKey;
    int iOperator = 0;
    std::string strFilterValue;
};
struct _stDevInfo {
    int DevId = 0, DevTypeId = 0, DevVerTypeId = 0;
    std::string DevVersion;
    int DevRoleId = 0;
};
struct _StOssResIInfo {
    std::string strId, ossResName, ossResType;
};
struct stNEResName {
    int devId = 0;
    std::string resName;
};
struct stNEResIdNamePair {
    int devId = 0;
    std::string resId, resName;
};
struct StructMibParamMenu {
    std::string strMenuName, strParent;
    std::list<std::string> lstMenuText;
    std::vector<std::list<std::string>> lstItem;
};
struct StructNeInfo {
    int neId = 0;
    std::string strNeInfo;
};
