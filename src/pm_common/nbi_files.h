#pragma once

#include "pm_common/new_file.h"
#include "pm_common/setting.h"
#include "typereflect/DateTime.h"

#include <climits>
#include <map>
#include <vector>

// The folders of northbound files, and their archives.
namespace nbi {

inline constexpr std::string_view kCore = "PM_COLLECT_CORE";
inline constexpr NumberSetting kSettings[] = {
    {"", "DSL_FOLDER_COUNT", 0, INT_MIN, INT_MAX, 0, "2 or more: number of folders for the DSLAM files of a period"},
    {"PM", "NO_OF_TAR_FILES_TO_BE_DELETED_LOWDISK_SPACE", 5, 1, 20, 5,
     "old archives to delete at a time when the disk is full"},
    {kCore, "PMS_NB_DLM_NBINTERFACE_TIMER_INTERVAL_MINS", 60, 1, 1440, 60, "minutes between two archives"},
    {kCore, "PMS_NB_DLM_GENERATE_DELAY_TIME_MINS", 50, 0, 1439, 50, "minute of the hour at which files are archived"},
    {kCore, "PMS_NB_DLM_WHETHER_TO_DELETE_OLD_CSV_FILE", 0, INT_MIN, INT_MAX, 0, "not 0: old archives are deleted"},
    {kCore, "PMS_NB_DLM_DELETION_TIMER_TIME", 4, 0, 23, 4, "hour of the day when they are deleted"},
    {kCore, "PMS_NB_DLM_OLD_FILE_DELETION_DAYS_LIMIT", 3, INT_MIN, INT_MAX, 3, "days to keep them"},
};
inline int setting(SettingKey<kSettings> key) { return key.read(); }

inline std::string supplierId() { return CPMSCommonFunctions::getKwtsConfigValueFromDB(kCore, "SupplierID", "ZQK"); }
inline std::string emsId() { return CPMSCommonFunctions::getKwtsConfigValueFromDB(kCore, "EmsID", "T4100DWV"); }
inline std::string filePrefix() { return supplierId() + "_" + emsId(); } // of files and archives

ZARVO_API std::string sharedDirectory();                   // shared with external systems
ZARVO_API bool isConfigured(const std::string& directory); // whether it is in the settings
// Returns <base>/nbinterface. If the base is not configured, the shared directory is used instead.
ZARVO_API std::string northboundDirectory(const std::string& base);

using Archives = std::multimap<std::string, std::string>;
ZARVO_API Archives archivesIn(const std::string& directory); // paths by their times, "YYYYMMDD…"

// Deletes the archives that are older than the settings allow. If `removes` is false, they are only logged.
ZARVO_API void deleteOldArchives(const std::string& directory, const refl::CDateTime& now, bool removes = true);

// Writes all of the text. If the disk is full, the oldest archives in these directories are deleted. False: this
// failed, and the reason was logged.
ZARVO_API bool append(NewFile&, std::string_view text, const std::vector<std::string>& archives);

// Makes a file readable by all, because external systems fetch it, and gives it to their account if this process may do
// so.
ZARVO_API void changeFilePermissionAndOwner(const std::string& path);

} // namespace nbi
