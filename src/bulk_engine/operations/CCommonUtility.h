#pragma once

#include "adapter_registry/adapter_interface.h"
#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "collect_core/collections/requests.h"

#include <map>

// Converts requests into collection records, and handles the results of operations on them.
namespace ZARVO_API CCommonUtility {

// Code on failure: 0x39000203.
RequestRecords getCollectionListFromReqObj(const qPMSServerCollector::QAsnCreateCollectionReq&);
RequestRecords getRTPCollectionListFromReqObj(const qPMSServerCollector::QAsnCreateCollectionReq&); // code: always 0
CollectionList getUpdateCollectionList(const qPMSServerCollector::QAsnUpdateCollectionStateReq&);

void getCustomGranularityMap(std::map<int, int>& types); // by period
void getMonitorPlanDetails(const qPMSServerCollectorBase::QAsnMonitorPlan*, _stPMCollectionInfo&);

// Adds the failed collections, each only once.
void fillCollectionResults(const CollectionList&, u32 code, _StColOperResponse&);
void fillColOperResponse(_StColOperResponse&, const CollectionList& done, const CollectionList& failed, u32 code);
// For status changes: all collections are listed as failed, each with its code.
using FailureMap = std::map<u32, CollectionList>;                  // by code
FailureMap takeFailed(CollectionList&, const CollectionErrorSet&); // removes them from the list
void addErrors(_StColOperResponse&, const CollectionErrorSet&);    // adds one entry per collection, with its last code
void fillColOperResponse(_StColOperResponse&, CollectionList& done, const FailureMap&);

CollectionList knownOf(const CollectionList&);                           // the records in the store; others are skipped
void deleteErrCollection(CollectionList&, const CollectionList& failed); // by key
CollectionList changedCopies(const CollectionList&, const CCollectTaskInfo::Change&);
u32 convCollStatusToTaskStatus(int collectionStatus, u32& taskStatus);    // 0x39000223: unknown status
void checkDevStatusOfCollection(CollectionList&, CollectionList& failed); // moves those whose devices don't respond

} // namespace CCommonUtility
