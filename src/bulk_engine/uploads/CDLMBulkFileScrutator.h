#pragma once

#include "pm_common/threads.h"
#include "typereflect/DateTime.h"
#include "zarvo_sdk/types.h"

#include <cstdint>
#include <list>
#include <map>

// Searches for uploaded files that no trap announces: those of devices that rename their uploads. The host starts it
// with activate(1), and registers the files that it expects.
class ZARVO_API CDLMBulkFileScrutator : public LF_ThreadPool {
public:
    static CDLMBulkFileScrutator* getInstance();
    CDLMBulkFileScrutator();
    ~CDLMBulkFileScrutator() override;

    static bool isNESupportRename(u32 devId);

    // The bulk file is parsed when all its files exist and have stopped growing. After the deadline it is no longer
    // expected.
    void expectFiles(const std::string& bulkFile, const std::list<std::string>& files, refl::CDateTime deadline);

    std::list<std::string> scanBulkFileDir(); // returns the bulk files that are complete now

private:
    struct File {
        std::string name;
        std::uintmax_t lastSize; // at the last check
    };
    struct _stFileNameInfo {
        std::list<File> missing;
        refl::CDateTime deadline;
    };
    int svc() override;
    void forgetOverdue();
    static std::string getDLMFTPPath(const std::string& bulkFile); // empty: unknown

    const std::chrono::seconds m_interval;
    std::mutex m_lock;
    std::condition_variable_any m_stopping;
    bool m_running = true;
    std::map<std::string, _stFileNameInfo> m_mapBulkFileInfo;
};
