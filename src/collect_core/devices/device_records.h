#pragma once

#include "common/device_records.h"
#include "common/result_codes.h"
#include "messages/qinventorydctools.h"
#include "messages/topology.h"
#include "zarvo_sdk/export.h"

#include <list>
#include <shared_mutex>
#include <unordered_map>
#include <vector>

class ZarvoTask;
class ZarvoCmdMSG;

// The devices of a collector. Each has a shared record that only this class and the derived one change. A change
// replaces the whole record; code that holds the old one can go on using it. No lock is held during a query.
class ZARVO_API CDeviceRecords {
public:
    virtual ~CDeviceRecords() = default;
    bool getDevConnStatus(u32 devId, bool pollFirst); // whether it is online
    void setProxyCollector(u32 devId, bool isProxyCollector);
    bool hasProxyCollector(u32 devId) const; // false if it isn't loaded
    u32 changes() const;                     // the number of notifications
    u32 lastChange(u32 devId) const;         // changes() after the last one about the device; 0: none
    u32 deleteDeviceInfo(u32 devId);         // it is loaded again on the next use

    // ---- Notifications. These load a device again, as a start does, if it is loaded already. After an outage, this is
    // repeated; after other failures, the old record is kept. If the device has another type or version now, it is
    // added to `changed`: its collections need other indicators.

    // The inventory may still have the former type and version. 0, "": only the inventory has the new ones.
    u32 modifyDeviceInfoByDevIdAndDevTypeId(u32 devId, u16 devTypeId, const std::string& version,
                                            std::list<u32>& changed);
    u32 updateSNMPParaChange(u32 devId, std::list<u32>& changed);
    Result updateDevInfo(const AsnResourceNotifyList&, std::list<u32>& changed);
    void updateGateways(const qinventorydctools::QAsnDevicePropertiesLst&, std::list<u32>& changed);
    void updateDeviceType(ZarvoTask*, const ZarvoCmdMSG&, std::list<u32>& changed); // also answers the command

protected:
    using Record = CSharedRecord<StDeviceInfo>;
    using RecordPtr = std::shared_ptr<Record>;
    struct News { // what a notification contains
        u16 devTypeId = 0;
        std::string version;
        bool isAboutSnmp = false; // the SNMP parameters have changed
    };

    static bool isValidId(u32 devId);
    static bool isOnline(int pollStatus);

    RecordPtr find(u32 devId) const; // null: it isn't loaded, or was deleted
    std::vector<RecordPtr> records() const;

    virtual u32 load(u32 devId, const News&) = 0; // replaces the device's record, or fails
    static u32 getProperties(const std::list<u32>& devIds, const News&, std::list<stDevProperty>&);
    // Fills a record from the inventory and the SNMP parameters. A device that is not reached by SNMP needs no address.
    // Only its manager knows whether a device is behind a proxy collector; without askManager this is left open.
    u32 makeDevInfo(const stDevProperty&, const stDevSNMPPara&, const News&, StDeviceInfo&, bool askManager) const;
    virtual bool isReachedBySnmp(const StDeviceInfo&) const = 0;
    static void updateProxyDeviceInfo(StDeviceInfo&);
    // Ignored if the device has got a type without proxy collectors since its manager was asked.
    static void setManagersAnswer(Record&, bool isProxyCollector);
    // Some types are treated as others when collecting. Returns 0 unless the type is unknown because the database is
    // unavailable.
    static u32 mapDevType(u16& devTypeId);
    // Replaces the device's record. Returns false if a notification came after the device was read, which must then be
    // repeated. `changesBefore` is the number of changes() before reading.
    bool enter(StDeviceInfo, u32 changesBefore);

private:
    u32 loadAgain(u32 devId, const News&, std::list<u32>& changed);
    void noteChange(u32 devId);
    static Result setSnmpPara(const stDevSNMPPara&, StDeviceInfo&);

    mutable std::shared_mutex m_lock;
    std::unordered_map<u32, RecordPtr> m_devices;
    u32 m_changes = 0;
    std::unordered_map<u32, u32> m_lastChange; // its number; also of devices that are not loaded
};
