/*
 * Lists the number settings of the bulk file adapters in one table, and reads them by name.
 */
#pragma once

#include "pm_common/setting.h"

#include <climits>

// Number settings that several families of access devices share.
inline constexpr NumberSetting kBulkFileSettings[] = {
    {"PM_COLLECT_CORE", "PMS_NB_DLM_BULK_DATA_MENDING_SUPPORTED", 0, 0, 1, 1,
     "1: after a start, the files of the hours after COLL_TIME are requested from devices"},
    {"PM_COLLECT_CORE", "PMS_NB_DLM_DATA_COLLECTION_DEALY_SECONDS", 180, 0, 600, 300,
     "seconds to wait after the start and after each hour before requesting files"},
    {"PM", "NB_NUMBER_OF_OLD_DEVICE_ZIP_FILE_TO_KEEP", 40, INT_MIN, INT_MAX, 40,
     "number of archives of uploaded files to keep"},
    {"PM_COLLECT_CORE", "MAX_FTP_SESSION", 120, 1, INT_MAX, 50,
     "simultaneous uploads; has no effect, because devices upload on their own"},
};
// Callers apply their own limits: getZipfilesNeedBeDel raises values below 1 to 1, and with 40 it
// keeps the current archive and 39 others.
inline int bulkFileSetting(SettingKey<kBulkFileSettings> key) { return key.read(); }
