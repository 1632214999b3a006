#pragma once

// The creation table: which task class handles a command.
#include "zarvo_taskmgr/task.h"

#include <mutex>
#include <span>
#include <unordered_map>
#include <vector>

enum class CmdSource { anyone, ownProcess };

struct ZarvoTaskRow { // one row per task class
    u16 taskMgr;
    const char* taskName;
    std::shared_ptr<ZarvoTask> (*create)(ZarvoTaskMgr*, const char* taskName);
    std::vector<u32> cmdCodes;
    CmdSource source = CmdSource::anyone;
    bool inOrder = false; // handle the commands of each sender one after another, in the order in which they arrive
    // If set, commands for which it returns the same number wait for each other instead, whoever sent them. Each number
    // can occupy a thread, so use fewer numbers than the manager has threads.
    u32 (*laneOf)(const CmdMSG&) = nullptr;
    // If set, it divides a command that concerns several lanes into one command for each of them.
    std::vector<CmdMSG> (*divide)(const CmdMSG&) = nullptr;
};

template <class Task> std::shared_ptr<ZarvoTask> createTask(ZarvoTaskMgr* manager, const char* name) {
    return std::make_shared<Task>(manager, name);
}

class ZARVO_API ZarvoTaskCreator {
public:
    static ZarvoTaskCreator* Instance();               // never null
    void registerTable(std::span<const ZarvoTaskRow>); // registering a code again replaces its row

private:
    friend class ZarvoAppMgr;
    std::shared_ptr<const ZarvoTaskRow> find(u32 cmdCode);
    void clear();

    std::mutex m_mutex;
    std::unordered_map<u32, std::shared_ptr<const ZarvoTaskRow>> m_rows; // by command code
};
