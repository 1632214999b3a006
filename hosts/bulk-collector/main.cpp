/*
 * Prepares the process, registers it under its process and instance number, and sets up the trap
 * threads, the collector type and FTP before it starts the collector library. Then it handles
 * events until the loop returns, and shuts the library down before the host.
 */
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/uploads/CDLMBulkFileScrutator.h"
#include "bulk_engine/uploads/CxFTPConfigInfo.h"
#include "collect_core/library.h"
#include "common/host.h"
#include "tracelog/tracelog.h"

int main(int argc, char** argv) {
    explain(argc, argv, R"(bulk-collector [-p NUMBER]
Makes devices write statistics files, as process 3012. If an installation has several collectors, number them from 1.
)");
    constexpr int trapThreads = 2;
    prepareHost();
    registerHost(argv[0], {kBulkCollectorProcess, instanceOf(argc, argv)});
    ZarvoCreateGnlTaskmgrFromDesc({{kTrapTaskMgr, trapThreads}});
    setCollectorType(EnCollectorType::Bulk);
    CxFTPConfigInfo::registerAppWithCollectorForFTP({"PM"});
    initializeExt(nullptr);
    // A failure is only logged, and the collector goes on without passing files on.
    if (const u32 code = InitCollectorLib(0, kOperationTaskMgr))
        LogProcess::Error(code, "Finished data files will not be passed on");
    if (!g_bDLMBulkTrapHandle) CDLMBulkFileScrutator::getInstance()->activate(1);
    ZarvoRunEventLoop();
    finalizeColFW();
    endHost();
}
