#pragma once

#include "common/collection_records.h"
#include "common/result_codes.h"
#include "zarvo_sdk/export.h"

#include <cstdint>
#include <list>
#include <string>
#include <utility>

namespace dao {
class CSqlSession;
}
struct structDeviceInfo;

struct StAbnormalInst { // a collection that doesn't work
    structCollectionIndex index;
    uint32_t kind = 0, code = 0;
};

namespace ZARVO_API CPMSCommonFunctions {
void generateTmpTableName(std::string& name, const std::string& prefix); // unique among all processes
int dropTable(const std::string& table, dao::CSqlSession&); // it is not an error if the table doesn't exist
int getSchemaInfo(const std::string& table, std::list<std::string>& columns, std::list<std::string>* types = nullptr);

// Stores why a collection doesn't work, for operators. A new entry replaces the old one. Kinds: 0 the group has no
// indicators for the device, 8 no MIB index, 16 device, period or activation failed, 18 SLA activation refused, 19
// device task or resource not set up.
Result InsertAbnomalInstStatusTbl(const _stPMCollectionInfo&, uint32_t kind, uint32_t code);
Result InsertAbnomalInstStatusTbl(const std::list<StAbnormalInst>&); // all at once

// For outside callers.
std::string GetPMSDBName();
int GetActivePMDataDBName(std::string& name);
int getBulkInserterSize();
int getNumberOfBulkInserter(int rows); // rounded up
int getLastBulkInserterSize(int rows); // size of the last one; 0 if there is no remainder
} // namespace CPMSCommonFunctions

class ZARVO_API CPMSCommonDBUtility { // return 0, rc::StatementFailed or rc::NoRows
public:
    static int getTDTNameByDeviceTypeID(uint16_t devTypeId, std::string& tdtName, dao::CSqlSession&);
    static int getResTypeIdByTDTNameAndMainTypeSubType(const std::string& tdtName, int mainType, int subType,
                                                       uint32_t& resTypeId);
    static int getResMainTypeSubTypeListByResTypeIdAndTDTName(uint32_t resTypeId, const std::string& tdtName,
                                                              std::list<std::pair<int, int>>& types);
    // For outside callers.
    static int checkTableExist(const std::string& table, const std::string& database, dao::CSqlSession&, bool& exists);
};
struct ZARVO_API CDBResourcePlugin {
    static int getTDTNameByNEID(uint32_t neId, dao::CSqlSession&, std::string& tdtName);
};

enum EnQLT5400TaskTypeValues { QLT5400_TASK_SDH = 6, QLT5400_TASK_RMON = 7, QLT5400_TASK_RTP = 8 };

class ZARVO_API CCommonDBInterface {
public:
    static uint32_t getCustomGran(std::list<int>& minutes); // sorted by position; position n is period type n
    static bool isQLT5400DevType(uint16_t devTypeId);
    static uint32_t getPeriodSupportType(const structDeviceInfo&, int& type); // bit 0: aggregation periods; default 0
    static bool checkDevExist(uint32_t devId,
                              const std::string& table); // only "PMS_UPGRADE_EXPORT_NE" is supported
    static bool isRouterRMONSDHFeature(uint32_t indiGroupId);
    static uint32_t getTaskType(uint32_t templateId, dao::CSqlSession&, EnQLT5400TaskTypeValues&);
    static uint32_t isRMONTemplate(uint32_t templateId, dao::CSqlSession&, bool& flag);

    // Increases a counter; concurrent commands get different ids. The first value is 1; above 2^31 - 1 it fails. Call
    // it before starting a transaction: inside one it would block all other writers, and after a rollback the id would
    // be used again.
    static uint32_t getMaxId(const std::string& counter, uint32_t& id, int step, dao::CSqlSession&);

    static Result backupCollectionInfo(const CollectionList&);  // for device upgrades: saves a copy of the rows
    static Result restoreCollectionInfo(const CollectionList&); // restores missing rows
    static Result deleteCollectionInfo(const CollectionList&, CollectionList& failed); // deletes rows and copies
};
