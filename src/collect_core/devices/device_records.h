#pragma once

#include "common/device_records.h"
#include "common/result_codes.h"
#include "zarvo_sdk/export.h"

#include <shared_mutex>
#include <unordered_map>
#include <vector>

// The devices of a collector. Each has a shared record that only the derived class changes. A change replaces the whole
// record; code that holds the old one can go on using it. No lock is held during a query.
class ZARVO_API CDeviceRecords {
public:
    virtual ~CDeviceRecords() = default;
    bool getDevConnStatus(u32 devId, bool pollFirst); // whether it is online
    void setProxyCollector(u32 devId, bool isProxyCollector);

protected:
    using Record = CSharedRecord<StDeviceInfo>;
    using RecordPtr = std::shared_ptr<Record>;

    static bool isValidId(u32 devId);
    static bool isOnline(int pollStatus);

    RecordPtr find(u32 devId) const; // null: unknown
    std::vector<RecordPtr> records() const;
    void enter(StDeviceInfo); // replaces its older record

    // Fills a record from the inventory and the SNMP parameters. A device that is not reached by SNMP needs no address.
    // Only its manager knows whether a device is behind a proxy collector; without askManager this is left open.
    u32 makeDevInfo(const stDevProperty&, const stDevSNMPPara&, StDeviceInfo&, bool askManager = true) const;
    virtual bool isReachedBySnmp(const StDeviceInfo&) const = 0;
    static void updateProxyDeviceInfo(StDeviceInfo&);
    static void setType(StDeviceInfo&, u16 devTypeId); // whether it has a proxy collector is asked again
    // Some types are treated as others when collecting. Returns 0 unless the type is unknown because the database is
    // unavailable.
    static u32 mapDevType(u16& devTypeId);

private:
    static Result setSnmpPara(const stDevSNMPPara&, StDeviceInfo&);

    mutable std::shared_mutex m_lock;
    std::unordered_map<u32, RecordPtr> m_devices;
};
