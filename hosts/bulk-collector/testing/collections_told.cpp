// Linked into the collector's program for tests, which then ask what it has in memory.
#include "collections_told.h"

#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "pm_common/messages.h"
#include "zarvo_taskmgr/task_creator.h"

#include <set>
#include <sstream>

namespace {

// One line per collection, such as "line type 0 period 15 template 1 status 1 schedule 0 until
// 2037". Of the end time only the year is shown.
std::string describe(const _stPMCollectionInfo& collection) {
    const structCollectionIndex& index = collection.oCollectionIndex;
    std::ostringstream text;
    text << index.strResID << " type " << int(index.enColType) << " period " << index.ulGranularity << " template "
         << collection.templateId() << " status " << int(collection.uMonitorStatus) << " schedule "
         << collection.uScheduleID << " until " << collection.varEndTime.AsString("%Y", false);
    return text.str();
}

// Gives the number of collections, not their names, and then the indicators in the order in which
// the task holds them. Without thresholds the line ends with the word "thresholds".
std::string describe(const stCollectionTask& task) {
    std::ostringstream text;
    text << "task of type " << int(task.enCollType) << " period " << task.ulGranularity << " with "
         << task.lstCollection.size() << ", indicators";
    for (const IndicatorPtr& indicator : task.vecIndicator) text << ' ' << indicator->ulIndicatorID;
    text << ", thresholds";
    for (const StTaskThreshold& threshold : task.lstThreshold) text << ' ' << threshold.ulIndicatorID;
    return text.str();
}

class CollectionsTold : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    // Collects the lines of all devices before it answers. The multiset sorts them, so the answer
    // doesn't depend on the order in the store, and it keeps equal lines, so that a collection
    // held twice shows up twice.
    void ZarvoTaskCmdRecv(ZarvoCmdMSG* message) override {
        const CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
        std::multiset<std::string> lines;
        for (const u32 devId : store.getAllDeviceIds()) {
            CollectTaskSet tasks;
            store.getCollectTasksByDevId(devId, tasks);
            for (const CollectTaskPtr& task : tasks) lines.insert(describe(*task));
            for (const CollectionPtr& one : store.getCollectionsOfDevice(devId)) lines.insert(describe(*one));
        }
        AsnResDNList answer;
        for (const std::string& line : lines) answer.push_back(line);
        CPMSCommonFunctions::sendResponseMsg(this, answer, message);
        ZarvoSetTaskState(3);
    }
};

const ZarvoTaskRow kRow[] = {{kOperationTaskMgr, "CollectionsTold", createTask<CollectionsTold>, {kTellCollections}}};
// The comma operator drops the result of registerTable and yields true. The constant exists only
// so that the registration runs during static initialisation; no other code needs to call this
// file, it just has to be linked in.
[[maybe_unused]] const bool isRegistered = (ZarvoTaskCreator::Instance()->registerTable(kRow), true);

} // namespace
