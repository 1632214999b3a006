#pragma once

#include "adapter_registry/adapter_interface.h"
#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "collect_core/collections/requests.h"

#include <map>

// Requests as collection records, and the outcome of operations on them.
namespace ZARVO_API CCommonUtility {

RequestRecords getCollectionListFromReqObj(const qPMSServerCollector::QAsnCreateCollectionReq&);    // code 0x39000203
RequestRecords getRTPCollectionListFromReqObj(const qPMSServerCollector::QAsnCreateCollectionReq&); // code 0
CollectionList getUpdateCollectionList(const qPMSServerCollector::QAsnUpdateCollectionStateReq&);

void getCustomGranularityMap(std::map<int, int>& types); // by period
void getMonitorPlanDetails(const qPMSServerCollectorBase::QAsnMonitorPlan*, _stPMCollectionInfo&);

// Failed collections, each once.
void fillCollectionResults(const CollectionList&, u32 code, _StColOperResponse&);
void fillColOperResponse(_StColOperResponse&, const CollectionList& done, const CollectionList& failed, u32 code);
// Of a status change: every collection stands among the failed ones, with its own code.
using FailureMap = std::map<u32, CollectionList>; // by code
void fillColOperResponse(_StColOperResponse&, CollectionList& done, const FailureMap&);

CollectionList knownOf(const CollectionList&); // as the store has them now; others are left out
void deleteErrCollection(CollectionList&, const CollectionList& failed); // by key
CollectionList changedCopies(const CollectionList&, const CCollectTaskInfo::Change&);
u32 convCollStatusToTaskStatus(int collectionStatus, u32& taskStatus);    // 0x39000223: unknown
void checkDevStatusOfCollection(CollectionList&, CollectionList& failed); // moves those whose devices don't answer

} // namespace CCommonUtility
