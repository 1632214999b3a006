#pragma once

#include "data_store/push_files.h"
#include "pm_common/threads.h"
#include "zarvo_taskmgr/task.h"

// Takes files that the data store has finished (SEND_PUSH_FILE_INFO) and has them announced where other systems fetch
// them.
class ReceivePushFileTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(CmdMSG*) override;
};

// Moves them to the FTP home, folder by folder: they are there before they are announced, and leave their old place
// when the data synchronisation has answered.
class CPushFilesTask : public LF_ThreadPool {
public:
    static CPushFilesTask& getInstance();
    static void finish(); // what has not begun by then stays where it is
    CPushFilesTask();
    ~CPushFilesTask() override;
    void addMsgToQueue(StPushFiles files) { m_queue.push(std::move(files)); }

private:
    int svc() override;

    WorkQueue<StPushFiles> m_queue;
};
