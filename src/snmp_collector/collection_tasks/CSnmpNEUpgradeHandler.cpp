/*
 * Prepares the collections of upgraded devices for being planned again. It gathers the collections
 * of the given devices, reads their indicators and enable formulas while the database can be
 * reached, and then sends them to the schedule as one list of template changes.
 */
#include "snmp_collector/collection_tasks/CSnmpNEUpgradeHandler.h"

#include "collect_core/collections/retry_while_away.h"
#include "collect_core/library.h"
#include "loggers/pms_logger.h"
#include "snmp_collector/collection_tasks/CSnmpCollectTaskCommon.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/collect_resource.h"

namespace {

// The device's new version may enable its resources in another way. They are enabled after the schedule has planned the
// collection again.
void updateEnableFormula(const _stPMCollectionInfo& collection) {
    // A copy, because getResEnableInfo writes the new formula into it. The collection keeps the
    // old one for the comparison.
    _stPMCollectionResource resource = collection.oPMRes;
    DevicePtr device;
    // If the device is unknown, its enable information can't be read or the formula is the same,
    // the registered formula stays.
    if (CSnmpDeviceInfo::getInstance().getDevInfoByDevID(resource.uNeID, device) == rc::Ok &&
        getResEnableInfo(deviceVersion(*device), resource) == rc::Ok &&
        resource.strEnableFormula != collection.oPMRes.strEnableFormula)
        CMonitoringCollTaskMgr::getInstance().updateEnableFormula(collection.oCollectionIndex,
                                                                  resource.strEnableFormula);
}

} // namespace

void CSnmpNEUpgradeHandler::handleNEUpgrade(const std::list<u32>& devIds) {
    if (devIds.empty()) return LogProcess::Warn("No Nes to be upgraded");
    CollectionList collections;
    for (const u32 devId : devIds) {
        // Done for devices without collections too.
        collectorLib().forgetInternalDevice(devId);
        CollectionList ofDevice = CMonitoringCollTaskMgr::getInstance().getCollectionListForDev(devId);
        if (ofDevice.empty())
            CPMSLogger::writeLog({EnLogLevel::Warn}, "No collections to be upgraded, Device ID %u", devId);
        // Moves the list nodes without copying them and leaves ofDevice empty, so its size has to
        // be tested before.
        collections.splice(collections.end(), ofDevice);
    }
    if (collections.empty()) return LogProcess::Warn("No collections to be upgraded");
    // The schedule must not wait for the database, so everything that it needs is cached here.
    retryWhileDatabaseIsAway([&] {
        // If this is called again, it starts from the first collection, so both calls must
        // tolerate being repeated.
        for (const CollectionPtr& collection : collections) {
            readIndicators(*collection);
            updateEnableFormula(*collection);
        }
    });
    if (!sendCollectTaskList(makeCollectTaskList(collections, EnCollectTaskOper::Template)))
        LogProcess::Warn("Send internal msg failed");
}
