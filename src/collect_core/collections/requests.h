#pragma once

#include "common/collection_records.h"
#include "common/schedule.h"
#include "loggers/pms_logger.h"
#include "messages/qpmsservercollector.h"

#include <string_view>

// Decodes the PM server's requests. Each collector decides which collections it accepts.

struct RequestRecords {
    CollectionList collections, failed;
    u32 code = rc::Ok; // the last specific failure, otherwise Failed
};

// Creates one record for each element; fill(element, record) returns a code. If `failure` is not 0, it is returned for
// any failure.
template <class Elements, class Fill>
RequestRecords recordsOf(const Elements& elements, const Fill& fill, u32 failure = rc::Ok) {
    RequestRecords result;
    for (const auto& element : elements) {
        auto record = std::make_shared<_stPMCollectionInfo>();
        const u32 code = fill(element, *record);
        // Failed is the least specific code.
        if (code != rc::Ok && (code != rc::Failed || result.code == rc::Ok)) result.code = code;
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

// Logs why a collection is not accepted, and returns the code.
u32 refuse(const _stPMCollectionInfo&, u32 code, const char* why,
           const LocationInfo& place = std::source_location::current());
u32 checkGroup(const _stPMCollectionInfo&, const char* why = "Indi Group Info not found in the collection!");

} // namespace requests

// Gets the schedule policy from a request. rc::PlanNotCached: it is incomplete.
ZARVO_API u32 getNewSchedulePolicyFromAsn(stSchedulePolicyInfo&, const qPMSServerCollector::QAsnModifyCollectionReq&);
