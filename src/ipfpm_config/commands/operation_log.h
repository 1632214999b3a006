#pragma once

#include "zarvo_taskmgr/cmd_msg.h"

// Records for operators who has changed devices. The description is the text of the label. Failures are only logged.
void writeLogMessage(const ZarvoCmdMSG& command, u32 userId, const char* descriptionLabel);
