#pragma once

#include "zarvo_taskmgr/task.h"

// Imports archives that the element-management side puts into a directory. It looks for new ones a minute after
// processing the last ones, and deletes old imported archives every hour.
class ZARVO_API TransPMFileTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void init(); // call this after adding it to its manager
    void ZarvoTaskTimeInterval(long timerId) override;

protected:
    void parseFiles();
    void removeFiles();

private:
    void setTimer(long& id, long seconds);

    long m_parseTimerId = 0, m_removeTimerId = 0;
};
