#pragma once

#include "common/collection_records.h"
#include "common/report_records.h"
#include "common/result_codes.h"
#include "data_store/alarms/alarm_records.h"
#include "zarvo_sdk/export.h"

// Start and end of the library, and what hands data, alarms and collections to its singletons.

extern "C" {
ZARVO_API int PMSInitDataAccessInfoLib();    // 1
ZARVO_API void PMSFinishDataAccessInfoLib(); // returns when everything accepted is stored; from then on nothing is
}

// Data. A record is stored when its pointer is null afterwards; after the end of the library it stays the caller's,
// with rc::ProcessStopping. Waits while the store is full.
ZARVO_API int insertPMSAggData(ReportPtr& record, int storeType, void* pool);
// Returns when everything accepted before is stored, or was refused. False: the library's end has given records up.
ZARVO_API bool PMSWaitUntilStored();
ZARVO_API void notifyDataCompletion(const refl::CDateTime& period); // files only: pushes what has been written up to it

// Threshold alarms
ZARVO_API Result updateTCAToDataAccessLib(const std::list<StructTCAAlarmInfo>&);
ZARVO_API Result updateInstAlarmStatus(const std::list<StructTCAAlarmInfo>& raised);
ZARVO_API Result clearInstAlarmStatus(const std::list<StructTCAAlarmInfo>& cleared);

// Collections that begin and end: their logic ids and templates are remembered, and forgotten.
ZARVO_API u32 insertResTypeIDForIndiGroupID(const CollectionList&);
ZARVO_API u32 deleteLogicIDByCollectioList(const CollectionList&);
ZARVO_API u32 updateTemplateIDbyResIDTypeID(const std::string& resId, u32 granularity, u32 indiGroupId, u32 templateId);

// ---- for outside callers

// Where collected data go: 1 the database, 2 files. Decided with the first record and never changed.
ZARVO_API int getDataStoreType();
ZARVO_API void initCDBCollectTabIface(bool withMendReason);
ZARVO_API Result ClearTCADataByInstIDLst(const std::list<u32>& instanceIds);                      // threshold alarms
ZARVO_API u32 getLogicIdByResIdIndiGrp(const std::string& resId, u32 indiGroupId, long& logicId); // -1: none
// Reads it anew; rc::Ok even if there is none.
ZARVO_API u32 updatelogicIdByResIDTypeID(const std::string& resId, long resTypeId, long& logicId);
