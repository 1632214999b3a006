#pragma once

#include "messages/asncommon.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"
#include <list>
#include <string>

struct StructTreeNodeInfo { // refers to its parent by id
    int nNodeID = 0, nParentID = 0;
    std::string strNodeName;
    int nValue1 = 0, nValue2 = 0;
    u32 ulResTypeID = 0;
    int nValue3 = 0, nValue4 = 0;
    bool bNELevelTCAInfo1 = false, bNELevelTCAInfo2 = false;
    bool bNodeFlag2 = false;
    int nValue5 = 0;
};
enum class QueryType : int { FilterTree = 1 };

// The trees in the user interface, and the resource types of each scenario. Results are added to the caller's lists.
namespace ZARVO_API CDBStaticInfoInterfaceMgr {

u32 getResourceTree(std::list<StructTreeNodeInfo>&);
u32 getFilterResourceTree(std::list<StructTreeNodeInfo>&, QueryType);
// The list of ids ends with a 0.
u32 getResourceTreeForTopoView(int userId, std::list<StructTreeNodeInfo>&, const int* domainIds);
u32 getResDetailsByScenario(ASNCommon::AsnGetScenarioInfoResp&);

} // namespace CDBStaticInfoInterfaceMgr

using CDBStaticInfoInterfaceMgr::getFilterResourceTree;
using CDBStaticInfoInterfaceMgr::getResDetailsByScenario;
using CDBStaticInfoInterfaceMgr::getResourceTree;
using CDBStaticInfoInterfaceMgr::getResourceTreeForTopoView;
