#include "snmp_collector/collection_tasks/CSnmpNEUpgradeHandler.h"

#include "collect_core/collections/retry_while_away.h"
#include "collect_core/library.h"
#include "loggers/pms_logger.h"
#include "snmp_collector/collection_tasks/CSnmpCollectTaskCommon.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/indicators/collect_resource.h"

void CSnmpNEUpgradeHandler::handleNEUpgrade(const std::list<u32>& devIds) {
    if (devIds.empty()) return LogProcess::Warn("No Nes to be upgraded");
    CollectionList collections;
    for (const u32 devId : devIds) {
        collectorLib().forgetInternalDevice(devId);
        CollectionList ofDevice = CMonitoringCollTaskMgr::getInstance().getCollectionListForDev(devId);
        if (ofDevice.empty())
            CPMSLogger::writeLog({EnLogLevel::Warn}, "No collections to be upgraded, Device ID %u", devId);
        collections.splice(collections.end(), ofDevice);
    }
    if (collections.empty()) return LogProcess::Warn("No collections to be upgraded");
    // The schedule must not wait for the database, so everything that it needs is cached here.
    retryWhileDatabaseIsAway([&] {
        for (const CollectionPtr& collection : collections) readIndicators(*collection);
    });
    if (!sendCollectTaskList(makeCollectTaskList(collections, EnCollectTaskOper::Template)))
        LogProcess::Warn("Send internal msg failed");
}
