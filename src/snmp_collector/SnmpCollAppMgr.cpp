#include "snmp_collector/SnmpCollAppMgr.h"

#include "collect_core/collections/retry_while_away.h"
#include "collect_core/library.h"
#include "data_store/library.h"
#include "device_info/lookups.h"
#include "loggers/pms_logger.h"
#include "pm_common/settings.h"
#include "pm_common/threads.h"
#include "snmp_collector/reports/CSnmpDataReportHandler.h"
#include "snmp_collector/settings.h"
#include "zarvo_sdk/server_paths.h"

#include <cstdlib>
#include <cstring>
#include <iostream>
#include <malloc.h>
#include <unistd.h>

std::atomic<u32> g_nSnmpColProcHandle = ~0u;
std::atomic<bool> g_isRemoteCollector = false;

namespace {

void loadSettings() {
    std::string root, resources;
    ns_zarvosdk_wrap::GrxGetServerPath(root);
    ns_zarvosdk_wrap::GrxGetResPath(resources);
    const std::string language = resources.substr(std::min(resources.rfind('/'), resources.size()));
    for (const auto& [what, path] : {
             std::pair{"resource", root + "common/vivarevevadu/res" + language + "/pm_collect_core.res"},
             std::pair{"Zarvo configuration", ZarvoGetConfFullPath("zarvo.cfg")},
             std::pair{"PMS collector configuration",
                       root + "etc/oss_cfg/pms/common/vivarevevadu/conf/pm_collect_core.cfg"},
         })
        if (!CResourceFileManager::getInstance()->addResourceFile(path))
            CPMSLogger::writeLog({EnLogLevel::Warn}, "SnmpCollAppMgr::main,Load error %s file failed.Path : %s", what,
                                 path.c_str());
}

} // namespace

bool startSnmpCollector() {
    mallopt(M_ARENA_MAX, 16); // fewer make the threads wait, and more keep more freed memory
    loadSettings();
    ZarvoAppMgr& process = *ZarvoAppMgr::Instance();
    if (g_nSnmpColProcHandle == ~0u) {
        g_nSnmpColProcHandle = static_cast<u32>(setting("SNMP_COLL_PROC_HANDLE"));
        // Other services address the collector by this number.
        process.SetProcHandle(static_cast<u16>(g_nSnmpColProcHandle));
    }
    createSnmpPortPool();
    // Without the database, the settings that are only read now would have their defaults until the next start.
    const u32 registered = retryWhileDatabaseIsAway([] {
        return insertCollectorInfoToDB(kSnmpCollectorProcess, static_cast<int>(g_nSnmpColProcHandle), "SNMPCollector");
    });
    if (registered != rc::Ok) LogProcess::Warn("The collector could not be registered in the database");
    g_isRemoteCollector = setting("IS_REMOTE_COLLECTOR") != 0;

    PMSInitDevInfoAccLib(g_isRemoteCollector); // must be called before any device is queried
    if (!createCollectorTaskMgr()) {           // the tasks wait for the event loop
        LogProcess::Warn("SnmpCollAppMgr::main,The Task Manager cannot be intialized");
        return false;
    }
    if (InitCollectorLib(g_isRemoteCollector, kCommandTaskMgr) != rc::Ok)
        LogProcess::Warn("initialize collector lib failed. it cannot receive the xFtpWatcher notify.");
    PMSInitDataAccessInfoLib();
    return true;
}

void finishSnmpCollector() {
    CSnmpDataReportHandler::getInstance().finalise();
    finalizeCollectorLib();
}

void createSnmpPortPool() {
    CPortPoolMgr::instance()->createPortPool(std::to_string(ZarvoGetProcId()),
                                             static_cast<u16>(setting("SNMPCONFIG_SNMP_DYNAMIC_UDP_PORT_START")),
                                             static_cast<u16>(setting("SNMPCONFIG_SNMP_DYNAMIC_UDP_PORT_END")));
}

// "-p NUMBER" followed by another argument: one of several collectors. Without arguments the process is neither
// registered nor logged.
int Bootstrap(int argc, char** argv) {
    const bool isDistributed = argv && argc > 3 && std::strcmp(argv[1], "-p") == 0;
    const auto instance = isDistributed ? static_cast<u16>(std::strtol(argv[2], nullptr, 10)) : u16{0};
    if (isDistributed) g_nSnmpColProcHandle = instance;
    if (argv) LogProcess::Init(argv[0], instance);
    if (argv && ZarvoAppMgr::Instance()->InitProcessEnv(kSnmpCollectorProcess, instance) == 0) {
        std::cerr << "Process " << kSnmpCollectorProcess << '.' << instance << " cannot be registered: see the log\n";
        LogProcess::Warn(isDistributed
                             ? "SnmpCollAppMgr::main,The PMS process can't be registered, the distributed process exit"
                             : "SnmpCollAppMgr::main,The PMS process can't be registered, the process exit");
    } else if (startSnmpCollector()) {
        ZarvoRunEventLoop();
        finishSnmpCollector();
    }
    LogProcess::Info("SNMP Collector will exit now");
    LogProcess::Destroy();
    _exit(0); // stops threads that are still waiting for devices
}

int StopService() {
    ZarvoSetExitFlag();
    return 0;
}
