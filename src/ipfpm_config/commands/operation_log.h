#pragma once

#include "zarvo_taskmgr/cmd_msg.h"

// Tells the operator who has changed devices; the description is the label's text. What fails is only logged.
void writeLogMessage(const ZarvoCmdMSG& command, u32 userId, const char* descriptionLabel);
