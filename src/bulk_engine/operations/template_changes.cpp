// Handles changes of templates: indicators or thresholds are added or removed, or collections get a different template.
#include "bulk_engine/operations/CCollectionRspHelper.h"
#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/operations/due_devices.h"
#include "bulk_engine/operations/task_preparation.h"
#include "bulk_engine/scheduling/CBulkCache.h"
#include "collect_core/collections/updates.h"
#include "collect_core/library.h"
#include "data_store/query.h"

#include <algorithm>

namespace {

using Request = CModifyBulkTaskStrategy::Request;
using Answer = CModifyBulkTaskStrategy::Answer;

// The template in the request for collections of this type; 0: none.
u32 templateFor(const Request& request, EnCollectionType type) {
    using enum EnCollectionType;
    // A combined collection follows the data template; the threshold template of the request
    // counts only for Tca.
    if (type == Tca) return request.tcaTemplateInfo ? request.tcaTemplateInfo->templateID.asUnsigned() : 0;
    const bool hasData = type == Data || type == DataAndTca;
    return hasData && request.dataTemplateInfo ? request.dataTemplateInfo->templateID.asUnsigned() : 0;
}

// Returns the stored collections of a request. The others are reported in the answer.
CollectionList collectionsOf(const Request& request, Answer& answer) {
    CollectionList collections;
    for (const auto& config : request.modifyCollectionLst) {
        const structCollectionIndex index = requests::keyOf(config.collectionIndex);
        CollectionPtr known;
        // The checks run in this order and the first failure is the one reported. `known` is set
        // only if the last step, the lookup, is reached and succeeds.
        const u32 code = !requests::find(requests::valueOf(config.perfResourceInfo.resExtAttrList), "MIB_INDEX")
                             ? u32{rc::InvalidCollection}
                         : templateFor(request, index.enColType) == 0
                             ? u32{rc::NothingToChange}
                             : CCollectTaskInfo::getInstance()->getCollectionByIndex(index, known);
        if (code == rc::Ok) {
            collections.push_back(std::move(known));
            continue;
        }
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             code == rc::InvalidCollection
                                 ? "Mib Index not found in the collection! Res id:%s, IndiGroup ID :%u"
                             : code == rc::NothingToChange
                                 ? "Empty template info found. Res id:%s, IndiGroup ID :%u"
                                 : "Unable to find collection from m_mapCollections based on Collection Index!! Res "
                                   "id:%s, IndiGroup ID :%u",
                             index.strResID.c_str(), index.ulIndiGroupID);
        CCollectionRspHelper::getInstance()->addErrInfo(answer, index, code);
    }
    return collections;
}

void refuse(const CollectionList& refused, u32 code, Answer& answer) {
    for (const CollectionPtr& one : refused)
        CCollectionRspHelper::getInstance()->addErrInfo(answer, one->oCollectionIndex, code);
}

// `changed` holds what is left after all refusals. With 5 collections in the request, 5 left give
// result 0, none gives 1 and 3 give 2. If none is left, the return value is NothingToChange,
// whatever code was passed.
u32 finish(const Request& request, const CollectionList& changed, Answer& answer, u32 code) {
    answer.result = changed.empty() ? 1 : changed.size() == request.modifyCollectionLst.size() ? 0 : 2;
    return changed.empty() ? u32{rc::NothingToChange} : code;
}

// The data store also keeps the template of each resource.
void rememberTemplate(const Request& request, const CollectionList& collections) {
    for (const CollectionPtr& collection : collections) {
        const structCollectionIndex& index = collection->oCollectionIndex;
        updateTemplateIDbyResIDTypeID(index.strResID, index.ulGranularity, index.ulIndiGroupID,
                                      templateFor(request, index.enColType));
    }
}

// The attributes are reloaded even if the template itself couldn't be; only the code of the
// template is returned.
u32 reloadTemplate(u32 tmplId) {
    const u32 code = updateTempateInfo(tmplId);
    if (code != rc::Ok) LogProcess::Warn("modifyTemplate:Failed to update template info in memory");
    CBulkCache::getInstance()->reloadTemplateAttr(tmplId);
    return code;
}

// Whether any group of the template is collected in bulk.
u32 getProtocolByTemplateId(u32 tmplId, bool& hasBulk) {
    // The rows are combined, so a single bulk group is enough, and a template without rows counts
    // as not bulk.
    hasBulk = false;
    return query(
        "CModifyBulkTaskStrategyDAO::getProtocolByTemplateId__ExecSql", {{"iTemplate", tmplId}},
        [&](int protocol) { hasBulk = hasBulk || protocol == 2 || protocol == 6 || protocol == 7 || protocol == 8; },
        {.failed = {rc::StatementFailed, Say::Error}});
}

// Removes collections whose new template is not collected in bulk.
u32 keepBulkTemplates(const Request& request, CollectionList& collections) {
    std::map<u32, bool> isBulk; // by template
    for (const CollectionPtr& collection : collections) {
        const u32 tmplId = templateFor(request, collection->oCollectionIndex.enColType);
        // The new entry starts as false and the query writes straight into it. Later collections
        // with the same template skip both the query and the reload.
        const auto [known, isNew] = isBulk.try_emplace(tmplId);
        if (!isNew) continue;
        // Leaves the list untouched, so that the caller can refuse all of its collections with
        // this code.
        if (const u32 code = getProtocolByTemplateId(tmplId, known->second)) return code;
        if (!known->second)
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "Template ID : %u doesn't have Bulk protocol indicator group, so don't need to check "
                                 "whether indicator support or not !",
                                 tmplId);
        // Brings the new template into memory before any collection refers to it. A failure is
        // only logged and doesn't stop the change.
        reloadTemplate(tmplId);
    }
    // The loop above has entered each template, so the lookup never adds one. Removed collections
    // get no error entry of their own; they show in the result that finish() derives from the
    // count.
    collections.remove_if([&](const CollectionPtr& collection) {
        return !isBulk[templateFor(request, collection->oCollectionIndex.enColType)];
    });
    return rc::Ok;
}

bool contains(const IndicatorList& indicators, u32 id) {
    return std::ranges::any_of(indicators, [=](const IndicatorPtr& one) { return one->ulIndicatorID == id; });
}

// Sorts the differences by the way they are sent. Thresholds go along with an indicator that is
// added or removed; those of an indicator that stays are listed as changed or removed on their
// own. `change` should be empty at first, because entries are only appended.
void compareTaskIndicators(const stCollectionTask& before, const stCollectionTask& now, StIndicatorChange& change) {
    for (const IndicatorPtr& indicator : now.vecIndicator)
        if (!contains(before.vecIndicator, indicator->ulIndicatorID)) change.vecAddedIndicator.push_back(indicator);
    for (const IndicatorPtr& indicator : before.vecIndicator)
        if (!contains(now.vecIndicator, indicator->ulIndicatorID)) change.vecRemovedIndicator.push_back(indicator);
    // Includes the values, so a threshold that is exactly the same as before appears in no list.
    const auto isKnown = [&](const StTaskThreshold& one) {
        return std::ranges::any_of(before.lstThreshold, [&](const StTaskThreshold& old) {
            return old.ulIndicatorID == one.ulIndicatorID && old.bIsHighOrLow == one.bIsHighOrLow &&
                   old.dFirstValue == one.dFirstValue && old.dSecondValue == one.dSecondValue;
        });
    };
    // A new side on an indicator that was already there counts as changed, not as added, because
    // the indicator itself isn't sent again.
    for (const StTaskThreshold& threshold : now.lstThreshold)
        if (contains(change.vecAddedIndicator, threshold.ulIndicatorID))
            change.lstAddedThreshold.push_back(threshold);
        else if (!isKnown(threshold))
            change.lstChangedThreshold.push_back(threshold);
    // Ignores the values. If high goes from 90 to 95 and low is dropped, high is only in the
    // changed list and low only in the removed list.
    const auto isLeft = [&](const StTaskThreshold& one) { // an indicator may lose only one of its two sides
        return std::ranges::any_of(now.lstThreshold, [&](const StTaskThreshold& left) {
            return left.ulIndicatorID == one.ulIndicatorID && left.bIsHighOrLow == one.bIsHighOrLow;
        });
    };
    for (const StTaskThreshold& threshold : before.lstThreshold)
        if (contains(change.vecRemovedIndicator, threshold.ulIndicatorID) || !isLeft(threshold))
            change.lstRemovedThreshold.push_back(threshold);
}

// Creates a change that leads to the template from any earlier state, because it may have changed while this process
// was not running.
void changeFromAnyTemplate(const stCollectionTask& now, const _stPMCollectionInfo& collection,
                           StIndicatorChange& change) {
    // Everything in the new template is sent, whether or not it looks new. The thresholds all go
    // into the changed list, and the added list is emptied so that none is sent twice.
    change.vecAddedIndicator = now.vecIndicator;
    change.lstAddedThreshold.clear();
    change.lstChangedThreshold = now.lstThreshold;
    // The other types don't need the search for leftover thresholds; their removed indicators stay
    // as compareTaskIndicators found them.
    if (now.enCollType != EnCollectionType::Tca) return;
    const _stPMCollectionResource& resource = collection.oPMRes;
    TaskDevice device;
    IndicatorList ofGroup;
    // If the device can't be found, the group stays empty and only the removals found by the
    // comparison remain.
    if (findTaskDevice(now, device) == rc::Ok)
        getIndiInfoLstByIndiGrpID(now.ulIndiGroupID, device.version, ofGroup, resource.strMibIndex, resource.nMainType,
                                  resource.nSubType);
    // The device may still have thresholds of indicators that its present version doesn't support.
    std::erase_if(change.lstRemovedThreshold,
                  [&](const StTaskThreshold& one) { return contains(ofGroup, one.ulIndicatorID); });
    // Removes each side that the new template doesn't set. If indicator 5 has only a high
    // threshold now, its low side is added to the list. Entries for indicators of this group were
    // erased above, so none appears twice.
    for (const IndicatorPtr& indicator : ofGroup)
        for (const bool isHigh : {true, false})
            if (std::ranges::none_of(now.lstThreshold, [&](const StTaskThreshold& threshold) {
                    return threshold.ulIndicatorID == indicator->ulIndicatorID && threshold.bIsHighOrLow == isHigh;
                }))
                change.lstRemovedThreshold.push_back({indicator->ulIndicatorID, isHigh});
}

// Works on a copy, because the original is shared and the device call needs a task that carries
// only the affected thresholds. The copy keeps the collections and all other settings.
CollectTaskPtr withThresholds(const CollectTaskPtr& task, const IndicatorList& indicators,
                              const std::vector<StTaskThreshold>& thresholds) {
    auto copy = std::make_shared<stCollectionTask>(*task);
    copy->vecIndicator = indicators;
    copy->lstThreshold = thresholds;
    return copy;
}

} // namespace

// For a template whose contents changed while its id stayed the same. The tasks of the collections
// are compared with the new contents and the differences are sent to the devices. Failures come
// back for single collections in `errors` or, if nothing was tried, only as a code.
u32 CModifyBulkTaskStrategy::modifyCollectionTemplate(const Request& request, Answer& answer) {
    CollectionList collections = collectionsOf(request, answer);
    if (collections.empty()) return finish(request, collections, answer, rc::Ok);
    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTask(collections, tasks, true);
    CollectionErrorSet errors;
    const u32 code = modifyTemplate(tasks, errors);
    rememberTemplate(request, collections);
    // takeFailed moves the refused collections out of the list, so that finish() counts only the
    // others as changed.
    refuse(CCommonUtility::takeFailed(collections, errors), rc::Failed, answer);
    // A code without single errors means that a template couldn't be reloaded and no device was
    // reached, so all collections are refused. The exchange empties the list, which makes the
    // result 1.
    if (code != rc::Ok && errors.empty()) refuse(std::exchange(collections, {}), code, answer);
    return finish(request, collections, answer, code);
}

// For collections that move to another template. Only their records change here, device by device;
// a collection whose record can't be changed is reported and loses its place in the result.
u32 CModifyBulkTaskStrategy::changeTemplateOfCollections(const Request& request, Answer& answer) {
    CollectionList collections = collectionsOf(request, answer);
    if (const u32 code = keepBulkTemplates(request, collections)) {
        refuse(std::exchange(collections, {}), code, answer);
        return finish(request, collections, answer, code);
    }
    const auto change = [&](_stPMCollectionInfo& collection) {
        const EnCollectionType type = collection.oCollectionIndex.enColType;
        collection.uTmplID = templateFor(request, type);
        // Tca and combined collections keep the id in both fields. prepareCollectTaskInfo reads
        // the thresholds through uTCATmplID, so the two must not differ after a change.
        if (type != EnCollectionType::Data) collection.uTCATmplID = collection.uTmplID;
    };
    const auto store = [](const CollectionList& changed, CollectionList& notStored) -> u32 {
        return updateCollectionInfo(changed, notStored, _enCollectionModifyOpFlag::Template);
    };
    // Failures are handed over for each collection in `refused`, so the code for the device as a
    // whole stays rc::Ok.
    const auto changeOnDevice = [&](const CollectionList& ofDevice, CollectionErrorSet& refused) {
        refused = changeRecords(CCommonUtility::knownOf(ofDevice), change, store);
        return u32{rc::Ok};
    };
    CollectionErrorSet refused;
    forEachDevice(collections, changeOnDevice, refused);
    for (const auto& [index, code] : refused) CCollectionRspHelper::getInstance()->addErrInfo(answer, index, code);
    // Comes before rememberTemplate, so that the data store doesn't get the new template for
    // collections that still have the old one.
    CCommonUtility::takeFailed(collections, refused);
    rememberTemplate(request, collections);
    return finish(request, collections, answer, rc::Ok);
}

// Needs tasks with at least one collection each, because the first one supplies the template and
// stands for the task in the result.
u32 CModifyBulkTaskStrategy::modifyTemplate(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    std::set<u32> reloaded;
    // Each template is reloaded once, however many tasks use it. All reloads come before the first
    // device, so a failure here leaves the devices unchanged and `errors` empty.
    for (const CollectTaskPtr& task : tasks)
        if (const u32 tmplId = task->lstCollection.front()->templateId(); reloaded.insert(tmplId).second)
            if (const u32 code = reloadTemplate(tmplId)) return code;

    const auto followAll = [&](const CollectTaskSet& ofDevice, CollectionErrorSet& refused) {
        // All tasks of this call belong to one device, so the first supplies the id.
        replaceFormerTasks((*ofDevice.begin())->ulDevID);
        for (const CollectTaskPtr& task : ofDevice) followTemplate(task, refused);
        if (isSilent(refused))
            for (const CollectTaskPtr& task : ofDevice) tellNewTemplatesWhenDue(task->lstCollection);
        return u32{rc::Ok};
    };
    forEachDevice(tasks, followAll, errors);
    // A task counts as failed if its first collection has an error. With three tasks, one failure
    // gives PartlyFailed and three give Failed.
    CollectionList firsts; // one for each task
    for (const CollectTaskPtr& task : tasks) firsts.push_back(task->lstCollection.front());
    const bool any = !CCommonUtility::takeFailed(firsts, errors).empty();
    return any && firsts.empty() ? rc::Failed : any ? rc::PartlyFailed : rc::Ok;
}

void CModifyBulkTaskStrategy::followTemplate(CollectTaskPtr task, CollectionErrorSet& errors) {
    // Keeps the collection alive: `task` is replaced below by the stored one, while `collection`
    // still refers to this object.
    const CollectionPtr first = task->lstCollection.front();
    const _stPMCollectionInfo& collection = *first;
    // Including all collections that share it.
    if (!CCollectTaskInfo::getInstance()->getCollectTaskByKey(taskKeyOf(collection), task)) return;
    // The new state is built in a copy. The stored task stays as it was until the device has
    // accepted everything, and serves as the old side of the comparison.
    stCollectionTask now = *task;
    bool partial = false;
    // As bIsPersistent is false, a template without supported indicators also ends here and the
    // stored task keeps its former indicators.
    if (const u32 code = prepareCollectTaskInfo(now, collection, partial, false)) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "getIndiInfoLst failed.Dev Id:%u, Tmplid:%u, IndiGrp Id:%u",
                             task->ulDevID, collection.templateId(), task->ulIndiGroupID);
        if (code == rc::NoConnection)
            addErrors(task->lstCollection, code, errors); // otherwise the device supports nothing in the template
        return;
    }
    StIndicatorChange change;
    // Has to come first: changeFromAnyTemplate starts from this result and keeps some of its
    // removals.
    compareTaskIndicators(*task, now, change);
    if (CCollectTaskInfo::getInstance()->mayKnowOldTemplate(taskKeyOf(collection)))
        changeFromAnyTemplate(now, collection, change);
    bool isDone = addDeleteIndicators(change, now.vecIndicator, task, errors);
    if (isDone && !change.lstChangedThreshold.empty()) {
        // A separate set, because `errors` may already hold failures of other tasks on the same
        // device and would make this one look refused.
        CollectionErrorSet refused;
        modifyOnDevice({withThresholds(task, now.vecIndicator, change.lstChangedThreshold)}, refused,
                       EnTaskChange::Thresholds, &task->lstThreshold);
        isDone = refused.empty();
        errors.merge(refused);
    }
    if (isDone) // otherwise the next change finds the same difference again
        CCollectTaskInfo::getInstance()->changeTask(
            taskKeyOf(collection),
            [&](stCollectionTask& stored) {
                // Only what comes from the template is copied. The rest of the stored task, such
                // as its collection list, isn't overwritten with the older copy.
                stored.vecIndicator = now.vecIndicator;
                stored.lstThreshold = now.lstThreshold;
                stored.lstRoleAttr = now.lstRoleAttr;
            },
            partial);
}

// Adds first and then removes; the removal is tried even if the addition was refused. Both calls
// pass the complete new indicator list, but only the thresholds that belong to the step. Returns
// true if neither was refused, also when there was nothing to send.
bool CModifyBulkTaskStrategy::addDeleteIndicators(const StIndicatorChange& change, const IndicatorList& now,
                                                  const CollectTaskPtr& task, CollectionErrorSet& errors) {
    CollectionErrorSet refused;
    if (!change.vecAddedIndicator.empty())
        modifyOnDevice({withThresholds(task, now, change.lstAddedThreshold)}, refused, EnTaskChange::AddIndicators,
                       &change);
    // Thresholds are checked too, because an indicator may stay and lose just one side.
    if (!change.vecRemovedIndicator.empty() || !change.lstRemovedThreshold.empty())
        modifyOnDevice({withThresholds(task, now, change.lstRemovedThreshold)}, refused, EnTaskChange::RemoveIndicators,
                       &change);
    // Read before the merge, which can take entries out of `refused`.
    const bool isDone = refused.empty();
    errors.merge(refused);
    return isDone;
}
