#pragma once

#include "adapter_registry/adapter_interface.h"
#include "snmp/pp_snmp.h"
#include "zarvo_sdk/export.h"

// Rows of a table on a device, for one operation.
class ZARVO_API CDevTable {
public:
    CDevTable(PPSnmp&, DevicePtr, CollectTaskPtr = {});
    virtual ~CDevTable() = default;

    template <class Value> void addToVBList(std::string_view column, std::string_view index, Value value) {
        m_vbList += Vb(Oid(std::string(column) + '.' + std::string(index)), std::move(value));
    }
    u32 write();                                // calls send(), and logs and converts its result
    int read(std::string_view oid, int& value); // -5: time-out, and an SNMPv3 device is registered again
    u32 updateStatus(std::string_view column, int index, int value);

    PPSnmp& m_pSnmp; // other tables of the same operation are created with these three
    const DevicePtr m_pStSnmpDeviceInfo;
    const CollectTaskPtr m_pstColTask; // null: only for existing rows

protected:
    // Sends all bindings in one SET and clears them. Returns the unconverted result; `sent` identifies the rejected
    // binding.
    int send(Pdu& sent);
    virtual int exchange(Pdu&, int type); // Pdu::Get, Pdu::Set, Pdu::GetNext

    Pdu m_vbList;
};
