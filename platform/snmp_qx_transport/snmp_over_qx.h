#pragma once

#include "snmp/target.h"
#include "snmp/values.h"

#include <functional>

// SNMP through the manager that owns a device and knows its address and credentials. Create one for each request; it
// may be destroyed while the request is in progress. Only the time-out of the target is used, for the whole exchange.
class ZARVO_API SnmpOverQx {
public:
    static constexpr int TimeoutReason = 0x10000001;
    using Callback = std::function<void(int reason, const Pdu&)>;

    explicit SnmpOverQx(std::uint32_t deviceId);
    int get(Pdu&, const SnmpTarget&); // returns the same codes as PPSnmp::get_checked
    int set(Pdu&, const SnmpTarget&);
    // Sends a SET without waiting for the answer, even while the process is ending.
    int tell(const Pdu&, const SnmpTarget&);
    // 0: accepted, and there will be one callback, on a thread of the library.
    int get(const Pdu&, const SnmpTarget&, Callback);

private:
    std::uint32_t m_deviceId;
};
