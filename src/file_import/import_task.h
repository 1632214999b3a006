#pragma once

#include "zarvo_taskmgr/task.h"

// Imports the archives that the element-management side drops into a directory: looks for new ones a minute after it is
// done with the last, and every hour removes those that have been imported for long.
class ZARVO_API TransPMFileTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void init(); // once its manager has it
    void ZarvoTaskTimeInterval(long timerId) override;

protected:
    void parseFiles();
    void removeFiles();

private:
    void setTimer(long& id, long seconds);

    long m_parseTimerId = 0, m_removeTimerId = 0;
};
