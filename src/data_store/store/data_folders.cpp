#include "data_store/store/data_folders.h"
#include "common/result_codes.h"
#include "data_store/file_utility.h"
#include "pm_common/files.h"
#include "zarvo_sdk/server_paths.h"

std::string pmsFolder() {
    std::string root;
    ns_zarvosdk_wrap::GrxGetServerPath(root, "", "");
    return root + "common/pms/";
}

std::string dataFolder(u32 indiGroupId, u32 granularity) {
    return pmsFolder() + "data/" + std::to_string(indiGroupId) + "/" + std::to_string(granularity);
}

refl::CDateTime minuteOf(const refl::CDateTime& time) {
    return time.isValid() ? refl::CDateTime(time.secs() / 60 * 60, 0) : time;
}

u32 getFileDir(u32 indiGroupId, u32 granularity, const refl::CDateTime& time, std::string& folder) {
    folder = dataFolder(indiGroupId, granularity) + time.AsString("/%Y%m%d/%H%M");
    std::string message;
    if (!CPMSCommonFunctions::isDirectoryExists(folder))
        if (const u32 code = CFileUtility::createDir(folder); code != rc::Ok) return code;
    return CFileUtility::checkDirSpace(folder, message);
}
