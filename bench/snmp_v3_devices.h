#pragma once

#include "snmp/codec.h"

#include <cstdint>
#include <string>
#include <unordered_map>

// The SNMPv3 side of simulated devices: an engine at each address, the same user at all of them.
class V3Devices {
public:
    std::string answerTo(std::string_view message, std::uint32_t address); // empty: none

private:
    struct Device {
        std::shared_ptr<snmp::EngineClock> clock;
        std::shared_ptr<snmp::V3User> user, nobody;
    };
    Device& at(std::uint32_t address);

    std::unordered_map<std::uint32_t, Device> m_devices;
};
