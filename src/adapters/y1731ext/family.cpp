#include "adapters/y1731ext/family.h"

namespace y1731ext {

using namespace bulk_file;

namespace {

constexpr int kFirstCapItem = 750, kLastCapItem = 773, kDirectories = 4;

void fillRow(StTaskRow& row, const stCollectionTask& task, const StDeviceInfo&, const structBulkDevTypeAttr&) {
    row.period = task.ulGranularity == 30 ? 2 : 1;
}

u32 capItems(const stCollectionTask&, std::set<int>& items) {
    for (int item = kFirstCapItem; item <= kLastCapItem; ++item) items.insert(item);
    return rc::Ok;
}

// Lists the newest directories of each task: "6/3" is directory 6 of row 3.
StFtpClientRow upload(u32 devId, std::span<const StTaskDirectory> tasks, refl::CDateTime hour, int) {
    std::string files;
    for (const StTaskDirectory& task : tasks)
        for (std::int64_t directory = task.current; directory > std::max<std::int64_t>(0, task.current - kDirectories);
             --directory)
            files += (files.empty() ? "" : ",") + std::to_string(directory) + '/' + std::to_string(task.iDevTaskIndex);
    if (files.empty()) return {};
    return {0, "version2|" + files,
            "version2|ftproot/bulk_statistics|" + std::to_string(devId) + '|' + hour.AsString("%d%H%M") + '|' + files};
}

} // namespace

const Family kFamily{.adapter = "y1731ext",
                     .name = "Y1731ExtBulk",
                     .fillRow = fillRow,
                     .capItems = capItems,
                     .upload = upload,
                     .beside = EnCollectorType::Bulk,
                     .countsAll = true};

StDevTaskKey keyOf(u32 devId, const _stPMCollectionInfo& collection) {
    return {devId, 0, collection.oPMRes.nMainType, collection.oPMRes.nSubType};
}

StDevTaskKey CY1731ExtBulkDeviceTaskAdapter::keyOf(const stCollectionTask& task) const {
    if (task.lstCollection.empty()) return {task.ulDevID, 0, 0, 0};
    return y1731ext::keyOf(task.ulDevID, *task.lstCollection.front());
}

} // namespace y1731ext
