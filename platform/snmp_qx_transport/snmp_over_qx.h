#pragma once

#include "snmp/target.h"
#include "snmp/values.h"

#include <functional>

// SNMP through the manager that owns a device and knows its address and credentials. Made per request; a request does
// not need it any more. Of the target only the time-out counts, for the whole exchange.
class ZARVO_API SnmpOverQx {
public:
    static constexpr int TimeoutReason = 0x10000001;
    using Callback = std::function<void(int reason, const Pdu&)>;

    explicit SnmpOverQx(std::uint32_t deviceId);
    int get(Pdu&, const SnmpTarget&); // results as those of PPSnmp::get_checked
    int set(Pdu&, const SnmpTarget&);
    int tell(const Pdu&, const SnmpTarget&); // sets without waiting for the answer, also while the process ends
    int get(const Pdu&, const SnmpTarget&, Callback); // 0: accepted, one callback on a thread of the library

private:
    std::uint32_t m_deviceId;
};
