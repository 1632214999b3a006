#pragma once

#include "common/collection_records.h"
#include "common/result_codes.h"
#include "dbgate/dbgate.h"
#include "zarvo_sdk/export.h"

// A row of PMS_COLLECTION. Its members have the names of the columns, and selects fill them by name. A new column must
// also be added to the schema, toRow, toCollection and the insert statement.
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
    u32 MONITOR_INST_ID = 0; // of the monitoring instance, if a select includes it
};

// A row has only one template and one status. These two functions determine which part of a collection they belong to.
ZARVO_API CollectionRow toRow(const _stPMCollectionInfo&, u32 procId = 0, u32 procHandle = 0);
ZARVO_API _stPMCollectionInfo toCollection(CollectionRow);

namespace ZARVO_API CDBCollectionTableInterface {

// Collections that can't be written are added to `failed`. Existing rows count as written.
Result insertCollectionInfoIntoDB(u32 procId, u32 procHandle, const CollectionList&, CollectionList& failed,
                                  dao::CSqlSession&);
// Deletes the collections that the response lists as done, and their rows. Failures are moved to its other list.
Result deleteCollInfoFromDb(_StColOperResponse&, const CollectionList&);

} // namespace CDBCollectionTableInterface

using CDBCollectionTableInterface::deleteCollInfoFromDb;
using CDBCollectionTableInterface::insertCollectionInfoIntoDB;
