/*
 * Gives tests the collector's tasks and collections as sorted lines of text, read directly from
 * the store of the same process. Tasks are described here, collections by an overload that also
 * takes the template and the status.
 */
#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "collections_told.h"

#include <sstream>

static std::string describe(const stCollectionTask& task) {
    std::ostringstream text;
    text << "task of type " << int(task.enCollType) << " period " << task.ulGranularity << " with "
         << task.lstCollection.size() << ", indicators";
    for (const IndicatorPtr& indicator : task.vecIndicator) text << ' ' << indicator->ulIndicatorID;
    text << ", thresholds";
    for (const StTaskThreshold& threshold : task.lstThreshold) text << ' ' << threshold.ulIndicatorID;
    return text.str();
}

// Equal lines are kept, so an entry that is held twice differs from one held once. An empty store
// gives an empty set.
std::multiset<std::string> inMemory() {
    const CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
    std::multiset<std::string> lines;
    for (const u32 devId : store.getAllDeviceIds()) {
        CollectTaskSet tasks;
        store.getCollectTasksByDevId(devId, tasks);
        for (const CollectTaskPtr& task : tasks) lines.insert(describe(*task));
        for (const CollectionPtr& one : store.getCollectionsOfDevice(devId))
            lines.insert(describe(*one, one->templateId(), one->uMonitorStatus));
    }
    return lines;
}
