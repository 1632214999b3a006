#pragma once

#include "pm_common/setting.h"
#include <climits>

// All number settings of the library. Those without a section are in pm_data_store.cfg, the others in PMS_CONFIG. All
// records for the database use the queue and the threads whose settings contain AGG, even if they are not aggregated.
// The normal report queue is always empty.
inline constexpr NumberSetting kStoreSettings[] = {
    {"PM", "DATA_SAVE_STYLE", 1, 1, 2, 1, "2: collected data is written to files, otherwise to the database"},
    {"PM", "MAX_DB_RECORDS", 30000, 1, INT_MAX, 30000, "maximum number of records in the normal report queue"},
    {"", "MAX_DB_RECORDS_AGG", 50000, 1, INT_MAX, 50000,
     "maximum number of records waiting for the database or for a file"},
    {"", "SNMP_COLL_DB_THREAD_COUNT", 3, 1, 20, 3, "threads for the normal report queue"},
    {"", "AGG_COLL_DB_THREAD_COUNT", 3, 1, 20, 3, "threads that write data tables"},
    {"", "DATA_PROCESS_THREAD_NUM", 3, 1, 5, 3, "threads that write data files"},
    {"", "Data_File_Store_Thread_Count", 5, 1, 5, 3, "threads that write threshold files"},
};
inline int setting(SettingKey<kStoreSettings> key) { return key.read(); }

// PMS_RES_TYPE_FILTER in pm_data_store.cfg: the resource types in the display's tree, as ids separated by commas.
// Empty: all.
inline std::string resTypeFilter() { return CPMSCommonFunctions::getKwtsConfigValue("PMS_RES_TYPE_FILTER", ""); }
