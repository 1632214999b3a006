#pragma once

#include "common/result_codes.h"
#include "messages/qpfmpms.h"
#include "zarvo_sdk/types.h"
#include <list>
#include <map>
#include <string>

struct StDQData { // what a data query of the traffic-analysis product asks for
    enum Kind : int { ByNetworkElement = 3, ByResource = 4 };
    std::list<u32> lstResTypeId;
    int nQueryKind = 0;
};
struct StDQResourceInfo {
    std::string strResID, strEMSResID; // the second as the product names it
    u32 ulResTypeID = 0, ulNEID = 0;
};

// Finds the resources of a data query.
namespace CQorvaneDQHandler {

// Of the wanted types, by resource id. A query by network element also adds the element's resources to the objects.
Result updateQDVSDQResources(const StDQData&, qpfmpms::QAsnPMMonObjList& objects,
                             std::map<std::string, StDQResourceInfo>& resources);
Result updateQDVSDQResources(const StDQData&, qpfmpms::QAsnPMMonObjList& objects);

} // namespace CQorvaneDQHandler
