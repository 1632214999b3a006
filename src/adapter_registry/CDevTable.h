#pragma once

#include "adapter_registry/adapter_interface.h"
#include "snmp/pp_snmp.h"
#include "zarvo_sdk/export.h"

// Rows of one table on one device, for one operation.
class ZARVO_API CDevTable {
public:
    CDevTable(PPSnmp&, DevicePtr, CollectTaskPtr = {});
    virtual ~CDevTable() = default;

    template <class Value> void addToVBList(std::string_view column, std::string_view index, Value value) {
        m_vbList += Vb(Oid(std::string(column) + '.' + std::string(index)), std::move(value));
    }
    u32 write();                                // send(), its result as a mapped code, logged
    int read(std::string_view oid, int& value); // -5: time-out, an SNMPv3 device is registered anew
    u32 updateStatus(std::string_view column, int index, int value);

    PPSnmp& m_pSnmp; // an operation's further tables are made of these three
    const DevicePtr m_pStSnmpDeviceInfo;
    const CollectTaskPtr m_pstColTask; // null: only rows that exist

protected:
    // All bindings in one SET, then none are left. Gives the raw result; `sent` names the refused binding.
    int send(Pdu& sent);
    virtual int exchange(Pdu&, int type); // Pdu::Get, Pdu::Set, Pdu::GetNext

    Pdu m_vbList;
};
