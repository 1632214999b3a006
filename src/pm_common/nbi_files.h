#pragma once

#include "pm_common/new_file.h"
#include "pm_common/setting.h"
#include "typereflect/DateTime.h"

#include <climits>
#include <map>
#include <vector>

// Where northbound files lie, and the archives in which they are gathered.
namespace nbi {

inline constexpr std::string_view kCore = "PM_COLLECT_CORE";
inline constexpr NumberSetting kSettings[] = {
    {"", "DSL_FOLDER_COUNT", 0, INT_MIN, INT_MAX, 0,
     "folders over which the DSLAM files of a period are spread, from 2 on"},
    {"PM", "NO_OF_TAR_FILES_TO_BE_DELETED_LOWDISK_SPACE", 5, 1, 20, 5, "old archives that make room on a full disk"},
    {kCore, "PMS_NB_DLM_NBINTERFACE_TIMER_INTERVAL_MINS", 60, 1, 1440, 60, "minutes from archive to archive"},
    {kCore, "PMS_NB_DLM_GENERATE_DELAY_TIME_MINS", 50, 0, 1439, 50, "minute of the hour at which files are archived"},
    {kCore, "PMS_NB_DLM_WHETHER_TO_DELETE_OLD_CSV_FILE", 0, INT_MIN, INT_MAX, 0, "not 0: old archives are removed"},
    {kCore, "PMS_NB_DLM_DELETION_TIMER_TIME", 4, 0, 23, 4, "hour of the day at which they are"},
    {kCore, "PMS_NB_DLM_OLD_FILE_DELETION_DAYS_LIMIT", 3, INT_MIN, INT_MAX, 3, "days for which they are kept"},
};
inline int setting(SettingKey<kSettings> key) { return key.read(); }

inline std::string supplierId() { return CPMSCommonFunctions::getKwtsConfigValueFromDB(kCore, "SupplierID", "ZQK"); }
inline std::string emsId() { return CPMSCommonFunctions::getKwtsConfigValueFromDB(kCore, "EmsID", "T4100DWV"); }
inline std::string filePrefix() { return supplierId() + "_" + emsId(); } // of files and archives

ZARVO_API std::string sharedDirectory();                   // with systems outside
ZARVO_API bool isConfigured(const std::string& directory); // in the settings
// <base>/nbinterface. A base that is not configured is the shared directory.
ZARVO_API std::string northboundDirectory(const std::string& base);

using Archives = std::multimap<std::string, std::string>;
ZARVO_API Archives archivesIn(const std::string& directory); // paths by their times, "YYYYMMDD…"

// Goes through the archives that are older than the settings want them. Without `removes` the log only names these.
ZARVO_API void deleteOldArchives(const std::string& directory, const refl::CDateTime& now, bool removes = true);

// All of the text. On a full disk the oldest archives of these directories give way to it. False: the log tells why.
ZARVO_API bool append(NewFile&, std::string_view text, const std::vector<std::string>& archives);

// Files that systems outside fetch: readable by all, owned by their account where this process may give them away.
ZARVO_API void changeFilePermissionAndOwner(const std::string& path);

} // namespace nbi
