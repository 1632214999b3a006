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

StepList::StepList(RequestRecords records, qcommon::QAsnErrInfoReturn& answer, const char* failure,
                   const LocationInfo& place)
    : collections(std::move(records.collections)),
      claim(collections),
      requested(collections.size() + records.failed.size()),
      response(answer) {
    if (records.code == rc::Ok) return;
    CPMSLogger::writeLog({EnLogLevel::Error, records.code, place}, "%s", failure);
    fillASNResponse(records.failed, response, records.code);
}

void StepList::fail(const CollectionList& failed, u32 code) {
    fillASNResponse(failed, response, code);
    deleteErrCollection(collections, failed);
}

bool StepList::finish(EnCollectTaskOper operation, u32 result, const char* failure, const LocationInfo& place) {
    response.result = result;
    if (collections.empty() || applyCollectTaskList(makeCollectTaskList(collections, operation))) return true;
    CPMSLogger::writeLog({EnLogLevel::Warn, 0, place}, "%s", failure);
    fillASNResponse(collections, response, rc::Failed);
    response.result = 1;
    return false;
}
