// Linked into the test versions of the collectors, so that tests can query the collections that they have in memory.
#include "collections_told.h"

#include "messages/topology.h"
#include "pm_common/messages.h"
#include "zarvo_taskmgr/task_creator.h"

#include <sstream>

namespace {

class CollectionsTold : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG* message) override {
        AsnResDNList answer;
        for (const std::string& line : inMemory()) answer.push_back(line);
        CPMSCommonFunctions::sendResponseMsg(this, answer, message);
        ZarvoSetTaskState(3);
    }
};

constexpr u16 kCommandTasks = 111; // of both collectors
const ZarvoTaskRow kRow[] = {{kCommandTasks, "CollectionsTold", createTask<CollectionsTold>, {kTellCollections}}};
[[maybe_unused]] const bool isRegistered = (ZarvoTaskCreator::Instance()->registerTable(kRow), true);

} // namespace

std::string describe(const _stPMCollectionInfo& collection, u32 templateId, EnCollectionStatus status) {
    const structCollectionIndex& index = collection.oCollectionIndex;
    std::ostringstream text;
    text << index.strResID << " type " << int(index.enColType) << " period " << index.ulGranularity << " template "
         << templateId << " status " << int(status) << " schedule " << collection.uScheduleID << " until "
         << collection.varEndTime.AsString("%Y", false);
    return text.str();
}
