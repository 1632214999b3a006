/*
 * Builds an operation log entry from the command, the user and two texts from the resource file,
 * and writes it.
 */
#include "ipfpm_config/commands/operation_log.h"

#include "pm_common/devices.h"
#include "pm_common/settings.h"
#include "tracelog/operation_log.h"
#include "tracelog/tracelog.h"

namespace {

// The text is cut to the given length. If reading fails, the entry is still written, with whatever
// text there is.
std::string label(const char* key, std::size_t most) {
    std::string text;
    if (CPMSCommonFunctions::readResourceFile(key, text) != 0) LogProcess::Warn("Resource File Reading Failure");
    return text.substr(0, most);
}

} // namespace

void writeLogMessage(const ZarvoCmdMSG& command, u32 userId, const char* descriptionLabel) {
    ZarvoLogInfo entry;
    CPMSCommonFunctions::FillZarvoCommonDBUtilityLogInfo(&entry, command.header.cmdCode, command.header.userId, userId);
    entry.OperateObject = label("OPERATION_LOG_PERFORMANCE_AND_STAT_MODULE", 254);
    entry.OperateDesc = label(descriptionLabel, 4095);
    // Here 1 means success, unlike the calls that return 0.
    if (FrameUtil::WriteOperationLog(entry) != 1)
        LogProcess::Warn("Failed to write operation browse log.CmdID: " + std::to_string(entry.CmdID) +
                         ", UserID: " + std::to_string(userId) + ", OperateDesc: " + entry.OperateDesc);
}
