/*
 * Carries out one queued deletion or renaming; the results of unlink and movePath are ignored.
 */
#include "adapters/dlm/CDeviceFileDeleter.h"

#include "pm_common/files.h"

#include <unistd.h>

void dlm::CDeviceFileDeleter::processMsg(StFileRequest& request) {
    if (request.newPath.empty())
        ::unlink(request.file.c_str());
    else if (CPMSCommonFunctions::isFileExists(request.file))
        CPMSCommonFunctions::movePath(request.file, request.newPath);
}
