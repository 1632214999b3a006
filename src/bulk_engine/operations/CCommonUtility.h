#pragma once

#include "adapter_registry/adapter_interface.h"
#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "collect_core/collections/requests.h"

#include <map>

// Converts requests into collection records, and handles the results of operations on them.
namespace ZARVO_API CCommonUtility {

// Code on failure: rc::InvalidCollection.
RequestRecords getCollectionListFromReqObj(const qPMSServerCollector::QAsnCreateCollectionReq&);
RequestRecords getRTPCollectionListFromReqObj(const qPMSServerCollector::QAsnCreateCollectionReq&); // code: always 0
CollectionList getUpdateCollectionList(const qPMSServerCollector::QAsnUpdateCollectionStateReq&);

void getCustomGranularityMap(std::map<int, int>& types); // by period
void getMonitorPlanDetails(const qPMSServerCollectorBase::QAsnMonitorPlan*, _stPMCollectionInfo&);

// Fills an answer. It has one entry for each failed collection, with its highest code.
void fillColOperResponse(_StColOperResponse&, const CollectionErrorSet&, u32 code);
void fillCollectionResults(const CollectionList&, u32 code, _StColOperResponse&); // adds those that have no entry

CollectionList takeFailed(CollectionList&, const CollectionErrorSet&);   // removes them from the list and returns them
CollectionErrorSet withoutWarnings(CollectionErrorSet);                  // collections with a warning work
CollectionList knownOf(const CollectionList&);                           // the records in the store; others are skipped
void deleteErrCollection(CollectionList&, const CollectionList& failed); // by key
CollectionList changedCopies(const CollectionList&, const CCollectTaskInfo::Change&);
u32 convCollStatusToTaskStatus(int collectionStatus, u32& taskStatus);    // rc::UnknownOperation: unknown status
void checkDevStatusOfCollection(CollectionList&, CollectionList& failed); // moves those whose devices don't respond

} // namespace CCommonUtility
