#pragma once

#include "pm_common/setting.h"

#include <climits>

namespace nbi_export {

inline constexpr std::string_view kCore = "PM_COLLECT_CORE";
inline constexpr NumberSetting kSettings[] = {
    {"PM", "DATA_SAVE_STYLE", 1, INT_MIN, INT_MAX, 1, "2: files are where data are kept, so none is removed"},
    {"", "PUSH_FILE_THREAD_COUNT", 1, 1, INT_MAX, 1, "threads that send files to other systems"},

    // DLM files
    {"", "DSL_FOLDER_COUNT", 0, INT_MIN, INT_MAX, 0,
     "folders over which the DSLAM files of a period are spread, from 2 on"},
    {"PM", "NO_OF_TAR_FILES_TO_BE_DELETED_LOWDISK_SPACE", 5, 1, 20, 5, "old archives that make room on a full disk"},
    {kCore, "PMS_NB_DLM_NBINTERFACE_TIMER_INTERVAL_MINS", 60, 1, 1440, 60, "minutes from archive to archive"},
    {kCore, "PMS_NB_DLM_GENERATE_DELAY_TIME_MINS", 50, 0, 1439, 50, "minute of the hour at which files are archived"},
    {kCore, "PMS_NB_DLM_WHETHER_TO_DELETE_OLD_CSV_FILE", 0, INT_MIN, INT_MAX, 0, "not 0: old archives are removed"},
    {kCore, "PMS_NB_DLM_DELETION_TIMER_TIME", 4, 0, 23, 4, "hour of the day at which they are"},
    {kCore, "PMS_NB_DLM_OLD_FILE_DELETION_DAYS_LIMIT", 3, INT_MIN, INT_MAX, 3, "days for which they are kept"},

    // provisioning files
    {kCore, "PMS_NB_PROVISIO_OLD_FILE_DELETION_DAYS_LIMIT", 5, INT_MIN, INT_MAX, 5, "days for which they are kept"},
};
inline int setting(SettingKey<kSettings> key) { return key.read(); }

inline std::string supplierId() { return CPMSCommonFunctions::getKwtsConfigValueFromDB(kCore, "SupplierID", "ZQK"); }
inline std::string emsId() { return CPMSCommonFunctions::getKwtsConfigValueFromDB(kCore, "EmsID", "T4100DWV"); }
inline std::string filePrefix() { return supplierId() + "_" + emsId(); } // of files and archives

} // namespace nbi_export
