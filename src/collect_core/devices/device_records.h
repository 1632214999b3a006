#pragma once

#include "common/device_records.h"
#include "common/result_codes.h"
#include "zarvo_sdk/export.h"

#include <shared_mutex>
#include <unordered_map>
#include <vector>

// The devices of a collector, one shared record each. Its heir alone changes them; a change is a new record that takes
// the old one's place whole, and whoever holds the old one keeps it. No lock is held over a query.
class ZARVO_API CDeviceRecords {
public:
    virtual ~CDeviceRecords() = default;
    bool getDevConnStatus(u32 devId, bool pollFirst); // is it online?
    void setProxyCollector(u32 devId, bool isProxyCollector);

protected:
    using Record = CSharedRecord<StDeviceInfo>;
    using RecordPtr = std::shared_ptr<Record>;

    static bool isValidId(u32 devId);
    static bool isOnline(int pollStatus);

    RecordPtr find(u32 devId) const; // null: not known
    std::vector<RecordPtr> records() const;
    void enter(StDeviceInfo); // in place of its older record

    // Fills a record from inventory and SNMP parameters. A device that is not reached by SNMP needs no address. Whether
    // one stands behind a proxy collector its manager tells; without askManager that is left open.
    u32 makeDevInfo(const stDevProperty&, const stDevSNMPPara&, StDeviceInfo&, bool askManager = true) const;
    virtual bool isReachedBySnmp(const StDeviceInfo&) const = 0;
    static void updateProxyDeviceInfo(StDeviceInfo&);
    // For collection some types count as another. 0, or the type isn't known: the database is away.
    static u32 mapDevType(u16& devTypeId);

private:
    static Result setSnmpPara(const stDevSNMPPara&, StDeviceInfo&);

    mutable std::shared_mutex m_lock;
    std::unordered_map<u32, RecordPtr> m_devices;
};
