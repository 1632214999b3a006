#pragma once

#include "pm_common/threads.h"
#include "typereflect/DateTime.h"
#include "zarvo_sdk/types.h"

#include <cstdint>
#include <list>
#include <map>

// Looks for uploaded files of which no trap tells: those of devices that rename their uploads. Its host starts it with
// activate(1), and enters the files that are to come.
class ZARVO_API CDLMBulkFileScrutator : public LF_ThreadPool {
public:
    static CDLMBulkFileScrutator* getInstance();
    CDLMBulkFileScrutator();
    ~CDLMBulkFileScrutator() override;

    static bool isNESupportRename(u32 devId);

    // The bulk file is parsed once all its files are there and have stopped growing. After the deadline it is
    // forgotten.
    void expectFiles(const std::string& bulkFile, const std::list<std::string>& files, refl::CDateTime deadline);

    std::list<std::string> scanBulkFileDir(); // bulk files that have become complete

private:
    struct File {
        std::string name;
        std::uintmax_t lastSize; // when it was last looked for
    };
    struct _stFileNameInfo {
        std::list<File> missing;
        refl::CDateTime deadline;
    };
    int svc() override;
    void forgetOverdue();
    static std::string getDLMFTPPath(const std::string& bulkFile); // empty: not known

    const std::chrono::seconds m_interval;
    std::mutex m_lock;
    std::condition_variable_any m_stopping;
    bool m_running = true;
    std::map<std::string, _stFileNameInfo> m_mapBulkFileInfo;
};
