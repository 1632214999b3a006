#pragma once

#include "zarvo_sdk/export.h"

#include <memory>
#include <mutex>

class CScheduleTask;

// Owns the schedule of the collections.
class ZARVO_API CCollFWTaskMgr {
public:
    static CCollFWTaskMgr* getInstance();
    CScheduleTask* getScheduleTask(); // never null; the first call creates it, with its task manager

private:
    std::once_flag m_once;
    std::shared_ptr<CScheduleTask> m_pScheduleTask;
};
