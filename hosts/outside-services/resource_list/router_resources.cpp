// The resource-list plug-in of routers, reduced to what the PW adapter uses: the names of MEGs, which are objects of
// the class MEG.
#include "common/resource_list_plugin.h"
#include "outside-services/stand_ins/inventory.h"

u64 getResourceAttribute(int, const std::list<StructResFilter>& wanted, int, std::list<StResAttrPair>& found) {
    std::vector<std::string> ids;
    for (const StructResFilter& resource : wanted) ids.push_back(resource.resId);
    for (const installed::Object& meg : installed::objects("MEG", ids))
        found.push_back({meg.resId, "/MEGID=" + meg.text("name")});
    return 0;
}
