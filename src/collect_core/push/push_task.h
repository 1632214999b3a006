#pragma once

#include "data_store/push_files.h"
#include "pm_common/threads.h"
#include "zarvo_taskmgr/task.h"

// Receives the files that the data store has finished (SEND_PUSH_FILE_INFO), and moves them to where other systems
// fetch them.
class ReceivePushFileTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(CmdMSG*) override;
};

// Moves them to the FTP home, one folder at a time. They are copied before they are announced, and are removed from
// their old folder when the data synchronisation has answered.
class CPushFilesTask : public RequestWorkers<StPushFiles> {
public:
    static CPushFilesTask& getInstance();
    static void finish(); // files that are still waiting stay where they are
    CPushFilesTask();
    ~CPushFilesTask() override { stop(); }

private:
    void processMsg(StPushFiles&) override;
};
