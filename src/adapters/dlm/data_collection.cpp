/*
 * Groups the tasks of one collection by device and type of northbound file, and queues one request
 * for each group. The key of the map decides the order of queueing, and makeRequest then derives
 * the request class, the queue and the deadline from the type and the granularity. All deadlines
 * of a call count from the same hour, which is computed once.
 */
#include "adapters/dlm/data_collection.h"

#include "adapter_registry/adapter_services.h"
#include "adapters/bulk_file/nb_file_formats.h"
#include "adapters/dlm/settings.h"
#include "pm_common/clock.h"
#include "pm_common/nbi_files.h"

namespace dlm::CDLMDataCollection {

namespace {

using enum EnNBFileType;
enum Queue : std::size_t { MainQueue, SegmentQueue, XlinQueue };

constexpr u32 kSixHours = 360;

// Some types of files have their own class.
void refineRequestClass(EnNBFileType type, EnNBFileType& requestClass) {
    if (type == Xlin || type == Gfast || type == GfastSegment || type == GfastXlin || type == GponOntWifi)
        requestClass = type;
}

// The 5 minutes are taken off the configured delay: a delay of 20 gives a deadline 15 minutes
// after the hour, or 5 hours and 15 minutes for segment files.
std::chrono::minutes timeToWait(EnNBFileType type) { // after the full hour; the files are written 5 minutes later
    using namespace std::chrono;
    if (type == Xlin || type == GfastXlin) return hours(15);
    if (type == Segment || type == GfastSegment)
        return hours(5) + minutes(setting("PMS_NB_DLM_GENERATE_DELAY_TIME_MINS_FOR_SEG") - 5);
    return minutes(nbi::setting("PMS_NB_DLM_GENERATE_DELAY_TIME_MINS") - 5);
}

bulk_file::stCollectRequest makeRequest(EnNBFileType type, std::vector<CollectTaskPtr> tasks, refl::CDateTime hour) {
    // The first task can stand for all of them: six-hour tasks are grouped apart from others, and
    // for Xlin, where lengths may mix, refineRequestClass replaces this choice.
    EnNBFileType requestClass = tasks.front()->ulGranularity == kSixHours ? Segment : Dsl;
    refineRequestClass(type, requestClass);
    const std::size_t queue = requestClass == Segment || requestClass == GfastSegment ? SegmentQueue
                              : type == Xlin || type == GfastXlin                     ? XlinQueue
                                                                                      : MainQueue;
    return {.lstCollectTask = std::move(tasks),
            .requestClass = static_cast<int>(requestClass),
            .queue = queue,
            .isFirst = queue == MainQueue && type != Eth,
            .deadline = hour + timeToWait(type)};
}

} // namespace

void processReqToDiffQueue(const CollectTaskSet& tasks, bulk_file::CAsyncRequestProcessor& processor) {
    enum Part { Main, SixHours, XlinFiles };
    // In the order in which they are queued.
    std::map<std::tuple<Part, std::int64_t, int>, std::vector<CollectTaskPtr>> requests;
    for (const CollectTaskPtr& task : tasks) {
        const EnNBFileType type = bulk_file::getNBFileTypeByIndicatorGrpId(task->ulIndiGroupID);
        const Part part = type == Xlin ? XlinFiles : task->ulGranularity == kSixHours ? SixHours : Main;
        // Negative keys reverse the order among six-hour tasks: devices 5 and 9 get -5 and -9, so
        // 9 is queued first. The id must be widened to 64 bits before the multiplication, because
        // an unsigned 32-bit value would wrap.
        const int order = part == SixHours ? -1 : 1;
        requests[{part, order * std::int64_t(task->ulDevID), order * static_cast<int>(type)}].push_back(task);
    }
    const refl::CDateTime hour = CColFrameProvidedUtil::getCollectPeriodStdTime(CollectClock::instance().now(), 60);
    for (auto& [key, ofDevice] : requests) {
        // Must be read before the tasks are moved out of ofDevice in the next statement.
        const EnNBFileType type = bulk_file::getNBFileTypeByIndicatorGrpId(ofDevice.front()->ulIndiGroupID);
        processor.addMsgToQueue(makeRequest(type, std::move(ofDevice), hour));
    }
}

} // namespace dlm::CDLMDataCollection
