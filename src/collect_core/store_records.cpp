#include "collect_core/store_records.h"
#include "data_store/library.h"
#include "tracelog/tracelog.h"

namespace {

bool isToBeStored(const StructResourceData& record) {
    return !record.lstIndiValue.empty() && record.uCollType != EnCollectionType::Tca && record.bFinalValue;
}

} // namespace

int processPMData(ReportList* records, void* pool) {
    if (!records) return rc::Ok;
    const std::size_t dropped =
        std::erase_if(*records, [](const ReportPtr& record) { return !record || !isToBeStored(*record); });
    if (dropped > 0 && LogProcess::isDebugEnabled())
        LogProcess::Debug(std::to_string(dropped) + " records are not meant to be stored");
    int code = rc::Ok;
    for (ReportPtr& record : *records)
        if (code = insertPMSAggData(record, 0, pool); code != rc::Ok) break;
    std::erase(*records, nullptr);
    return code;
}
