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
    // 0: sent, and `answered` will be called exactly once.
    int get(CPPSnmp&, const Pdu&, const SnmpTarget&, Answered) const;

    UTarget withoutUser() const; // for discovering the engine of an SNMPv3 device, which needs no user
    Pdu asking(const std::vector<std::string>& objects) const;

    const DevicePtr device;
    const std::string context; // the resource's virtual system; empty: none
    const bool overNeChannel;
    std::optional<SnmpTarget> target; // nullopt: the device has no address
};

// The result of a request: 0 if it was answered, otherwise the reason or the status of the refusal.
int resultOf(int reason, const Pdu& answer);

std::string virtualSystemOf(u32 indiGroupId, u32 devId, const std::string& resId);
