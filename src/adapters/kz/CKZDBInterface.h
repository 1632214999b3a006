#pragma once

#include "adapters/bulk_file/device_tasks.h"

namespace kz {

struct stKZColReqKey { // a statistics file that is still to be fetched
    u32 ulFileIndx = 0, ulPeriod = 0, ulIndiGrpID = 0, ulDevID = 0;
    refl::CDateTime varCollectionTime = refl::CDateTime::Null();
    std::string strDestFileName; // empty: all files of the task
};

// The device tasks, and the files that PMS_FILE_MEND lists, which the PM server writes. Idle: all but the deletions.
class CKZDBInterface : public bulk_file::BulkTaskTable {
public:
    using BulkTaskTable::BulkTaskTable;
    u32 deleteTaskInfo(const bulk_file::StDeviceTask&) override; // its files are no longer wanted

    static std::vector<stKZColReqKey> getPendingFileInfo(); // the latest; the others are given up
    static bool isFileInfoPresentInDB(const stKZColReqKey&);
    static u32 deleteFileInfoFromDB(const std::vector<stKZColReqKey>&);
    static u32 deleteAllFileInfo();
    static u32 updateFileCollectionTime(u32 devId, refl::CDateTime);
};

} // namespace kz
