#pragma once

#include "adapters/bulk_file/device_tasks.h"

namespace kz {

struct stKZColReqKey { // a statistics file that has not been fetched yet
    u32 ulFileIndx = 0, ulPeriod = 0, ulIndiGrpID = 0, ulDevID = 0;
    refl::CDateTime varCollectionTime = refl::CDateTime::Null();
    std::string strDestFileName; // empty: all files of the task
};

// The device tasks, and the files in PMS_FILE_MEND, which the PM server writes. Only the deletions are used so far.
class CKZDBInterface : public bulk_file::BulkTaskTable {
public:
    using BulkTaskTable::BulkTaskTable;
    u32 deleteTaskInfo(const bulk_file::StDeviceTask&) override; // also removes its files from PMS_FILE_MEND

    static std::vector<stKZColReqKey> getPendingFileInfo(); // only the latest ones; the others are discarded
    static bool isFileInfoPresentInDB(const stKZColReqKey&);
    static u32 deleteFileInfoFromDB(const std::vector<stKZColReqKey>&);
    static u32 deleteAllFileInfo();
    static u32 updateFileCollectionTime(u32 devId, refl::CDateTime);
};

} // namespace kz
