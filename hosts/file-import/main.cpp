/*
 * Runs one TransPMFileTask as process 3018 until the event loop ends. The task managers are
 * created first, because the task is inserted into one of them.
 */
#include "collect_core/library.h"
#include "common/host.h"
#include "file_import/import_task.h"

#include <iostream>

int main(int argc, char** argv) {
    constexpr const char* usage = R"(file-import
Imports PM data files from archives that other systems deliver into vyk/trans/EM_PMDataFile, as process 3018.
)";
    explain(argc, argv, usage);
    if (argc > 1) {
        std::cerr << usage;
        return 1;
    }
    constexpr u16 importTaskMgr = 1;
    prepareHost();
    registerHost(argv[0], {3018, 0});
    // The second operand runs only if the task managers were created: InitCollectorLib gets the
    // number of one of them, 111.
    if (ZarvoCreateGnlTaskmgrFromDesc({{111, 1}, {112, 1}, {importTaskMgr, 1}}) != 0 || InitCollectorLib(0, 111) != 0) {
        std::cerr << "file-import cannot start: see the log\n";
        return 1;
    }
    auto* const manager = ZarvoAppMgr::Instance()->FindTaskMgrByID(importTaskMgr);
    const auto task = std::make_shared<TransPMFileTask>(manager, "TransPMFileTask");
    manager->TMInsertStaticTask(task, 1);
    task->init();
    ZarvoRunEventLoop();
    finalizeCollectorLib();
    endHost();
}
