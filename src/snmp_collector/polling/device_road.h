#pragma once

#include "common/device_records.h"
#include "snmp_collector/polling/CPPSnmp.h"

#include <functional>
#include <optional>
#include <vector>

// How packets reach a device: from the collector's own ports, or over the NE channel of its manager.
class DeviceRoad {
public:
    DeviceRoad(DevicePtr, u32 indiGroupId, std::string context);

    using Answered = std::function<void(int reason, const Pdu&)>;
    int get(CPPSnmp&, const Pdu&, const SnmpTarget&, Answered) const; // 0: sent, and `answered` will be called once

    UTarget withoutUser() const; // asks an SNMPv3 device for its engine, which it tells to everybody
    Pdu asking(const std::vector<std::string>& objects) const;

    const DevicePtr device;
    const std::string context; // the virtual system that the resource belongs to; empty: none
    const bool overNeChannel;
    std::optional<SnmpTarget> target; // none: the device has no address
};

// What became of a request: 0, it was answered; else why not, or the status that refuses it.
int resultOf(int reason, const Pdu& answer);

std::string virtualSystemOf(u32 indiGroupId, u32 devId, const std::string& resId);
