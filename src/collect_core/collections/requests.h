#pragma once

#include "common/collection_records.h"
#include "common/schedule.h"
#include "loggers/pms_logger.h"
#include "messages/qpmsservercollector.h"

#include <string_view>

// What the collectors take from the PM server's requests. Which collections they accept is their own.

struct RequestRecords {
    CollectionList collections, failed;
    u32 code = rc::Ok; // of the last failure that has one of its own
};

// One record for each element; fill(element, record) -> code. With a failure given, whatever fails is told as that.
template <class Elements, class Fill>
RequestRecords recordsOf(const Elements& elements, const Fill& fill, u32 failure = rc::Ok) {
    RequestRecords result;
    for (const auto& element : elements) {
        auto record = std::make_shared<_stPMCollectionInfo>();
        const u32 code = fill(element, *record);
        if (code != rc::Ok && (code != rc::Failed || result.code == rc::Ok)) result.code = code; // Failed says least
        (code == rc::Ok ? result.collections : result.failed).push_back(std::move(record));
    }
    if (result.code != rc::Ok && failure != rc::Ok) result.code = failure;
    return result;
}

namespace ZARVO_API requests {

template <class Params> const qPMSBase::QAsnExtParamList* valueOf(const Params& params) {
    return params ? &*params : nullptr;
}
const qPMSBase::QAsnExtParam* find(const qPMSBase::QAsnExtParamList*, std::string_view name);
bool isQdvsInstance(const qPMSBase::QAsnExtParamList*);

structCollectionIndex keyOf(const qPMSServerCollectorBase::QAsnCollectionIndex&);
void setResource(_stPMCollectionInfo&, const qPMSServerCollectorBase::QAsnCollectionResource&);
void setMibIndex(_stPMCollectionInfo&, const std::string& mibIndex);
void setTimes(_stPMCollectionInfo&, const qPMSServerCollectorBase::QAsnMonitorPlan&);

// Logs why a collection is not accepted, and gives the code.
u32 refuse(const _stPMCollectionInfo&, u32 code, const char* why,
           const LocationInfo& place = std::source_location::current());
u32 checkGroup(const _stPMCollectionInfo&, const char* why = "Indi Group Info not found in the collection!");

} // namespace requests

// The schedule policy that a request brings. 0x39000215: it is incomplete.
ZARVO_API u32 getNewSchedulePolicyFromAsn(stSchedulePolicyInfo&, const qPMSServerCollector::QAsnModifyCollectionReq&);
