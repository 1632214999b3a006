#pragma once

// OAM resources, which are flows with their end points. Each call is converted into requests to the OAM adapter.
#include "common/resource_list_plugin.h"

namespace OAMResourceProxy {

using Resources = std::list<stResourceKeyInfo>;

u64 getResListByResID(const std::list<StructResFilter>&, Resources&);
u64 getResListByNeID(const std::list<StResType>&, u32 neId, Resources&);
u64 getResListByNeIDList(int userId, const std::list<StResType>&, const std::list<int>& neIds,
                         const std::list<_stFilterCondition>&, Resources&);
u64 getResListByResType(int userId, const std::list<StResType>&, const std::list<_stFilterCondition>&, Resources&);
u64 getCollectSideNEList(int userId, std::list<StructNeInfo>&);

// Operation 0: a pair of resource and MIB index, "12.3", followed by pairs of attribute key and value. 1: the number of
// the flow's instance.
u64 getResourceAttribute(const std::list<StructResFilter>&, int attrOperation, std::list<StResAttrPair>&);

} // namespace OAMResourceProxy
