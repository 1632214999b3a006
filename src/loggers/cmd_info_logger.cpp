/*
 * Logs a pair of lines around a command's processing: the constructor writes the first, the
 * destructor the second. The fields are copied, so the message need not outlive the constructor.
 */
#include "loggers/cmd_info_logger.h"
#include <algorithm>

namespace {
// Commands that come so often that their lines would drown the others; in ascending order.
constexpr u32 m_pExcludeCmdList[] = {0x7E11, 0x7E56, 0x7F21, 0x88D6, 0x88EF};
} // namespace

CCmdInfoLogger::CCmdInfoLogger(const CmdMSG* message, EnLogLevel level, const LocationInfo& location)
    : m_level(level),
      m_location(location) {
    // m_silent stays true here, so the destructor writes nothing either. The binary search needs
    // the list in ascending order.
    if (!message || std::ranges::binary_search(m_pExcludeCmdList, message->header.cmdCode)) return;
    m_silent = false;
    m_cmdCode = message->header.cmdCode;
    m_procId = message->header.srcProcId;
    m_procHandle = message->header.srcProcHandle;
    logCmdProcess(true);
}

CCmdInfoLogger::~CCmdInfoLogger() {
    if (!m_silent) logCmdProcess(false);
}

void CCmdInfoLogger::logCmdProcess(bool received) const {
    CPMSLogger::PMSLogger({m_level, m_location}, 0,
                          "PROCESS_COMMAND %s CommandCode : %u, SenderProcID : %u, SenderProcHandle : %u. %s.",
                          received ? "Received" : "Finished processing", m_cmdCode, m_procId, m_procHandle,
                          CPMSLogger::prepareLocationInfo(m_location).c_str());
}
