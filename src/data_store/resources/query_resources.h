#pragma once

#include "common/result_codes.h"
#include "messages/qpfmpms.h"
#include "zarvo_sdk/types.h"
#include <list>
#include <map>
#include <string>

struct StDQData { // a data query of the traffic-analysis product
    enum Kind : int { ByNetworkElement = 3, ByResource = 4 };
    std::list<u32> lstResTypeId;
    int nQueryKind = 0;
};
struct StDQResourceInfo {
    std::string strResID, strEMSResID; // the second one is that product's name for it
    u32 ulResTypeID = 0, ulNEID = 0;
};

// Finds the resources of a data query.
namespace CQorvaneDQHandler {

// Only resources of the requested types, by resource id. Queries by network element also add its resources to the
// objects.
Result updateQDVSDQResources(const StDQData&, qpfmpms::QAsnPMMonObjList& objects,
                             std::map<std::string, StDQResourceInfo>& resources);
Result updateQDVSDQResources(const StDQData&, qpfmpms::QAsnPMMonObjList& objects);

} // namespace CQorvaneDQHandler
