#pragma once

// The queries that the entry points call.
#include "resource_proxy/links.h"

namespace resource_proxy {

namespace CRESProxyQueryResByNeID {
u64 getResListByNeID(const Types&, u32 neId, Resources&);
u64 getResListByNeIDList(const Types&, const std::list<int>& neIds, const Conditions&, Resources&);
} // namespace CRESProxyQueryResByNeID

namespace CResProxyQueryResByResID {
u64 getResListByResID(int userId, const Filters&, Resources&);
u64 getResListByFdn(const std::string& moc, const std::list<std::string>& fdns, Resources&);
} // namespace CResProxyQueryResByResID

namespace CResProxyQueryResByResType {
u64 getResListByResType(int userId, const Types&, const Conditions&, Resources&);
u64 getPageResListByResType(int userId, const Types&, const Conditions&, const std::string& reqMarker, Resources&,
                            std::string& rspMarker);
u64 getUnMonitorResListByResType(int userId, const Types&, const std::list<int>& neIds,
                                 const std::list<StFilterCondition>&, const std::string& reqMarker, int limit,
                                 Resources&, std::string& rspMarker, int& totalSize);

// Third-party devices of the type that belongs to the sub type.
u64 query3rdDev(int userId, const Conditions&, const StResType&, Resources&);
// One page of IP, layer-2 or virtual links.
u64 queryLink(int userId, const LinkType&, const Conditions&, Resources&, const std::string& reqMarker,
              std::string& rspMarker);
// Only for NEs whose device type supports the resource type.
u64 GetSupportNEListFromRssByNeType(u32 pmsResType, const std::list<std::string>& neResIds, UrlInfo, StAnswerMap& nes);
} // namespace CResProxyQueryResByResType

namespace ResProxyQueryMembers {
u64 getMembersByResId(const Filters&, Resources&);
}

namespace CResProxyQueryResIndex {
u64 getResIndex(const Filters&, std::list<StResAttrPair>&);
}

namespace CResProxyDBEngine { // queries the managers of network elements
// The end point at the far end of a link, as the left device sees it; nullopt: it sees none.
u64 queryRmep(u32 leftDevId, u32 rightDevId, const std::string& interfaceName, std::optional<int>& mepId);
struct StMaInfo { // a maintenance association, in its domain
    std::string mdName, maName;
};
u64 queryMaList(u32 devId, const std::string& interfaceName, std::list<StMaInfo>&);
} // namespace CResProxyDBEngine

} // namespace resource_proxy
