#pragma once

#include "pm_common/inventory.h"
#include "zarvo_sdk/types.h"

inline constexpr const char* kTopologyPath = "/rest/topology/v3/";

// Attributes of topology objects, like those of inventory objects in CPMSCommonFunctions.
namespace topology {
u32 GetAttribFromRSS(const UrlInfo&, StAnswerMap&);
// Finds objects whose attribute matches one of the values. After a failure, the objects found so far are returned.
u32 SplitPackGetAttribFromRss(const std::string& attribute, const std::list<std::string>& values, const UrlInfo&,
                              StAnswerMap&, const std::string& op);
} // namespace topology
