#pragma once

#include "zarvo_taskmgr/task.h"

// Takes files that the data store has finished (command 0x7F61) and has them announced where other systems fetch them.
class ReceivePushFileTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(CmdMSG*) override;
};
