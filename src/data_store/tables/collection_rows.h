#pragma once

#include "common/collection_records.h"
#include "common/result_codes.h"
#include "dbgate/dbgate.h"
#include "zarvo_sdk/export.h"

// A row of PMS_COLLECTION, its members named like the columns. Selects fill what is named here; a new column also needs
// the schema, toRow, toCollection and the insert statement.
struct CollectionRow {
    std::string RES_ID;
    u32 INDICATOR_GRP_ID = 0, PERIOD_MINUTES = 0;
    EnCollectionType COLLECTION_TYPE = EnCollectionType::Data;
    std::string RES_NAME;
    u32 NE_ID = 0;
    int MAIN_TYPE = 0, SUB_TYPE = 0;
    std::string MIB_INDEX;
    u32 MONITOR_TMPL_ID = 0, SCHEDULE_ID = 0;
    EnCollectionStatus MONITOR_STATUS = EnCollectionStatus::Monitoring;
    refl::CDateTime START_TIME, END_TIME;
    u32 PROC_ID = 0, PROC_HANDLE = 0;
    u32 MONITOR_INST_ID = 0; // of the monitoring instance, where a select adds it
};

// A row has one template and one status. These two alone know to which part of a collection they belong.
ZARVO_API CollectionRow toRow(const _stPMCollectionInfo&, u32 procId = 0, u32 procHandle = 0);
ZARVO_API _stPMCollectionInfo toCollection(CollectionRow);

namespace ZARVO_API CDBCollectionTableInterface {

// What cannot be written is added to `failed`; a row that is there already counts as written.
Result insertCollectionInfoIntoDB(u32 procId, u32 procHandle, const CollectionList&, CollectionList& failed,
                                  dao::CSqlSession&);
// Deletes what the response lists as done, and the collections; what fails moves to its other list.
Result deleteCollInfoFromDb(_StColOperResponse&, const CollectionList&);

} // namespace CDBCollectionTableInterface

using CDBCollectionTableInterface::deleteCollInfoFromDb;
using CDBCollectionTableInterface::insertCollectionInfoIntoDB;
