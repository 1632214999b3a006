#pragma once

#include "loggers/pms_logger.h"
#include "zarvo_taskmgr/cmd_msg.h"

// Create this at the beginning of a command's handler: it logs the received command, and the end of the handler.
class ZARVO_API CCmdInfoLogger {
public:
    explicit CCmdInfoLogger(const CmdMSG* message, EnLogLevel level = EnLogLevel::Info,
                            const LocationInfo& location = std::source_location::current());
    ~CCmdInfoLogger();
    CCmdInfoLogger(const CCmdInfoLogger&) = delete;
    CCmdInfoLogger& operator=(const CCmdInfoLogger&) = delete;

private:
    void logCmdProcess(bool received) const;

    bool m_silent = true;
    u32 m_cmdCode = 0;
    u16 m_procId = 0, m_procHandle = 0;
    EnLogLevel m_level;
    LocationInfo m_location;
};
