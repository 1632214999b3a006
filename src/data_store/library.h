#pragma once

#include "common/collection_records.h"
#include "common/report_records.h"
#include "common/result_codes.h"
#include "data_store/alarms/alarm_records.h"
#include "zarvo_sdk/export.h"

// Start and shutdown of the library, and functions that pass data, alarms and collections to it.

extern "C" {
ZARVO_API int PMSInitDataAccessInfoLib();    // always returns 1
ZARVO_API void PMSFinishDataAccessInfoLib(); // returns when all accepted data is stored; later data is rejected
}

// Data. If the pointer is null afterwards, the record was accepted: it will be stored, or the log says why it can't be.
// After the shutdown of the library, the caller keeps it, and rc::ProcessStopping is returned. Waits while the store is
// full.
ZARVO_API int insertPMSAggData(ReportPtr& record, int storeType, void* pool);
// Returns when everything accepted earlier is stored or was rejected. False: records were lost in the library's
// shutdown.
ZARVO_API bool PMSWaitUntilStored();
// Only for files: pushes everything up to this period.
ZARVO_API void notifyDataCompletion(const refl::CDateTime& period);

// Threshold alarms
ZARVO_API Result updateTCAToDataAccessLib(const std::list<StructTCAAlarmInfo>&);
ZARVO_API Result updateInstAlarmStatus(const std::list<StructTCAAlarmInfo>& raised);
ZARVO_API Result clearInstAlarmStatus(const std::list<StructTCAAlarmInfo>& cleared);

// Collections that start and end: caches and removes their logic ids and templates.
ZARVO_API u32 insertResTypeIDForIndiGroupID(const CollectionList&);
ZARVO_API u32 deleteLogicIDByCollectioList(const CollectionList&);
ZARVO_API u32 updateTemplateIDbyResIDTypeID(const std::string& resId, u32 granularity, u32 indiGroupId, u32 templateId);

// ---- for outside callers

// Where collected data is stored: 1 the database, 2 files. This is determined by the first record and never changes.
ZARVO_API int getDataStoreType();
ZARVO_API void initCDBCollectTabIface(bool withMendReason);
ZARVO_API Result ClearTCADataByInstIDLst(const std::list<u32>& instanceIds);                      // threshold alarms
ZARVO_API u32 getLogicIdByResIdIndiGrp(const std::string& resId, u32 indiGroupId, long& logicId); // -1: none
// Reads it again; rc::Ok even if it doesn't exist.
ZARVO_API u32 updatelogicIdByResIDTypeID(const std::string& resId, long resTypeId, long& logicId);
