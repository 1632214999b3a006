/*
 * Translates parts of the PM server's requests into the records used for collections and
 * schedules. The set functions each fill one part of a record, and keyOf builds the key that
 * identifies it. The checks return a code and log the reason, so that a fill function for
 * recordsOf can return their result directly. Missing or unreadable times are replaced by
 * defaults, whereas an incomplete schedule policy is refused.
 */
#include "collect_core/collections/requests.h"

#include "collect_core/library.h"
#include "common/constants.h"
#include "dbgate/parameter.h"
#include "pm_common/times.h"

#include <algorithm>

using namespace qPMSServerCollectorBase;
using qPMSBase::QAsnExtParamList;

namespace requests {

// The result points into `params` and is valid no longer than that list. It is null if there is no
// list or no such name; of several equal names the first one counts.
const qPMSBase::QAsnExtParam* find(const QAsnExtParamList* params, std::string_view name) {
    if (!params) return nullptr;
    const auto found = std::ranges::find(*params, name, &qPMSBase::QAsnExtParam::paramName);
    return found == params->end() ? nullptr : &*found;
}

// Compares exactly, so "true" does not count. Unlike find, this looks beyond the first parameter
// with the name.
bool isQdvsInstance(const QAsnExtParamList* params) {
    return params && std::ranges::any_of(*params, [](const auto& param) {
               return param.paramName == "IS_QDVS_INSTANCE" && param.paramValue == "TRUE";
           });
}

structCollectionIndex keyOf(const QAsnCollectionIndex& index) {
    structCollectionIndex key;
    key.strResID = dao::toUtf8(index.resID.strFDN); // as the database returns it after the next start
    key.ulGranularity = index.period.asUnsigned();
    key.ulIndiGroupID = index.indiGrpID.asUnsigned();
    key.enColType = static_cast<EnCollectionType>(int(index.collectionType));
    // Without the instance: not every request contains it, and collections always differ in something else too.
    return key;
}

// The NE id is stored in the resource and in the key, which must agree. Assign the result of keyOf
// before this and setMibIndex, because it contains neither the NE id nor the MIB index and would
// overwrite them.
void setResource(_stPMCollectionInfo& record, const QAsnCollectionResource& resource) {
    record.oPMRes.strResID = dao::toUtf8(resource.resID);
    record.oPMRes.strResName = resource.resName;
    record.oPMRes.uNeID = record.oCollectionIndex.uNeID = resource.neID.asUnsigned();
    record.oPMRes.nMainType = resource.resType.resMainType;
    record.oPMRes.nSubType = resource.resType.resSubType;
    record.oPMRes.enPerfResStyle = static_cast<EnPerfResStyle>(int(resource.perfResStyle));
}

void setMibIndex(_stPMCollectionInfo& record, const std::string& mibIndex) {
    record.oPMRes.strMibIndex = record.oCollectionIndex.strMibIndex = mibIndex;
}

// A time that cannot be decoded does not refuse the collection: it then has no limit on that side,
// from the earliest or until the latest date that the database can store.
void setTimes(_stPMCollectionInfo& record, const QAsnMonitorPlan& plan) {
    record.uScheduleID = plan.schedulePolicyID.valueOrDefault().asUnsigned();
    if (!CPMSCommonFunctions::getVarDateTimeFromAsnOcts(plan.collectionStartTime, record.varStartTime)) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to get the Start Time for collection");
        record.varStartTime = MIN_VARDBDATE;
    }
    if (!CPMSCommonFunctions::getVarDateTimeFromAsnOcts(plan.collectionEndTime, record.varEndTime)) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to get the End Time for collection");
        record.varEndTime = MAX_VARDBDATE;
    }
}

// The default for `place` is evaluated at the call, so the log shows where the collection was
// refused and not this function.
u32 refuse(const _stPMCollectionInfo& record, u32 code, const char* why, const LocationInfo& place) {
    CPMSLogger::writeLog({EnLogLevel::Warn, 0, place}, "%s Res id:%s, IndiGroup ID :%u", why,
                         record.oCollectionIndex.strResID.c_str(), record.oCollectionIndex.ulIndiGroupID);
    return code;
}

u32 checkGroup(const _stPMCollectionInfo& record, const char* why) {
    std::shared_ptr<const StIndicatorGroupInfo> group;
    const u32 code = getIndicatorGroupDetailByID(record.oCollectionIndex.ulIndiGroupID, group);
    return code == rc::Ok ? code : refuse(record, code, why);
}

} // namespace requests

// Days are appended, so pass a policy without any. On PlanNotCached the policy may already contain
// the new type, id and days; don't use it then.
u32 getNewSchedulePolicyFromAsn(stSchedulePolicyInfo& policy,
                                const qPMSServerCollector::QAsnModifyCollectionReq& request) {
    const QAsnMonitorPlan* plan = request.monitorPlan ? &*request.monitorPlan : nullptr;
    if (!plan || !plan->timeSegmentList || !plan->dateSegmentList || !plan->repeatPeriod || !plan->schedulePolicyID) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Invalid Schedule Info.Schedule ID:%u", policy.ulSchedulePolicyID);
        return rc::PlanNotCached;
    }
    policy.nScheduleType = *plan->repeatPeriod;
    policy.ulSchedulePolicyID = plan->schedulePolicyID->asUnsigned();
    for (const AsnTinyInt day : *plan->dateSegmentList) {
        policy.lstDays.push_back(day);
        // The days 1, 3 and 5 give "1,3,5".
        policy.strDayString += (policy.strDayString.empty() ? "" : ",") + std::to_string(int(day));
    }
    // The array has a fixed size. Equal counts keep the loop below within it and leave no old
    // segment behind.
    if (plan->timeSegmentList->size() != policy.arrTimeSegment.size()) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Invaild time segment.Schedule ID:%u", policy.ulSchedulePolicyID);
        return rc::PlanNotCached;
    }
    auto segment = policy.arrTimeSegment.begin();
    for (const QAsnTimeSegment& given : *plan->timeSegmentList)
        *segment++ = {given.dataCollectionStartTime, given.dataCollectionEndTime};
    return rc::Ok;
}
