#include "adapters/bulk_file/uploaded_files.h"

#include "tracelog/tracelog.h"

namespace bulk_file {

namespace {

constexpr struct {
    const char *total, *request; // names in the log
} kQueues[] = {{"DSL/GFAST", "DSL/GFAST"}, {"ETH", "ETH"}, {"Segment", "6 Hour min"}};

std::size_t queueOf(EnNBFileType type) {
    return type == EnNBFileType::Segment || type == EnNBFileType::GfastSegment ? 2 : type == EnNBFileType::Eth ? 1 : 0;
}

} // namespace

void CDeviceResponseProcessor::addMsgToQueueDlm(stParseInfo file, EnNBFileType type) {
    addMsgToQueue(std::move(file), queueOf(type));
}

void CDeviceResponseProcessor::removeFromParsingQueue(EnNBFileType type) {
    const auto& queue = kQueues[queueOf(type)];
    const std::deque<stParseInfo> files = RequestWorkers::removeFromParsingQueue(queueOf(type));
    LogProcess::Warn("Total " + std::to_string(files.size()) + ' ' + queue.total + " request deleting from queue");
    for (const stParseInfo& file : files)
        if (!file.lstCollectTask.empty())
            LogProcess::Warn(std::string("Deleting ") + queue.request +
                             " parsing request for device :" + std::to_string(file.lstCollectTask.front()->ulDevID));
}

void CDeviceResponseProcessor::processMsg(stParseInfo& file) {
    LogProcess::Info("A device has uploaded " + file.strTrapInfo);
}

} // namespace bulk_file
