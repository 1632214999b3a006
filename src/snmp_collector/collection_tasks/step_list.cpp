#include "snmp_collector/collection_tasks/step_list.h"

#include <unordered_set>

void fillASNResponse(const CollectionList& failed, qcommon::QAsnErrInfoReturn& response, u32 code) {
    response.errList.getOrCreate();
    if (code == rc::Ok || failed.empty()) response.result = code == rc::Ok ? 0 : 1;
    if (code == rc::Ok) return;
    for (const CollectionPtr& collection : failed) fillAsnErrInfo(response, collection->oCollectionIndex, code);
}

void deleteErrCollection(CollectionList& collections, const CollectionList& failed) {
    const std::unordered_set<CollectionPtr> gone(failed.begin(), failed.end());
    if (!gone.empty()) collections.remove_if([&](const CollectionPtr& c) { return gone.contains(c); });
}
