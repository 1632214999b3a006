#pragma once

#include "pm_common/inventory.h"
#include "zarvo_sdk/types.h"

inline constexpr const char* kTopologyPath = "/rest/topology/v3/";

// Attributes of topology objects, as CPMSCommonFunctions gives those of inventory objects.
namespace topology {
u32 GetAttribFromRSS(const UrlInfo&, StAnswerMap&);
// Objects whose attribute compares so with one of the values. After a failure the objects found until then stay.
u32 SplitPackGetAttribFromRss(const std::string& attribute, const std::list<std::string>& values, const UrlInfo&,
                              StAnswerMap&, const std::string& op);
} // namespace topology
