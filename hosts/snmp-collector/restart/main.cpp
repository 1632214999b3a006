// The collector's program, on a clock that a test moves. At its end it writes down which collections it had.
#include "common/host.h"
#include "look_often.h"
#include "moved_clock.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"

#include <cstdlib>
#include <fstream>

static void writeCollections(const std::filesystem::path& file) {
    std::ofstream out(file);
    for (const u32 device : {12, 14})
        for (const CollectionPtr& one : CMonitoringCollTaskMgr::getInstance().getCollectionListForDev(device)) {
            const bool isTca = one->oCollectionIndex.enColType == EnCollectionType::Tca;
            const u32 templateId = isTca ? one->uTCATmplID : one->uTmplID;
            if (templateId == 0) continue; // the half that an entry for both does not have
            out << one->oCollectionIndex.strResID << (isTca ? " thresholds" : " data") << " template " << templateId
                << " status " << u32(isTca ? one->uTCAMonitorStatus : one->uMonitorStatus) << " schedule "
                << one->uScheduleID << " until " << one->varEndTime.AsString("%Y", false) << '\n';
        }
}

int main(int, char** argv) {
    prepareHost(StopService);
    const std::filesystem::path root = std::getenv("PM_ROOT");
    const MovedClock clock(root / "clock");
    registerHost(argv[0], {kSnmpCollectorProcess, 0});
    if (!startSnmpCollector()) return 1;
    lookAtTheClockOften();
    ZarvoRunEventLoop();
    writeCollections(root / "collections");
    finishSnmpCollector();
    endHost();
}
