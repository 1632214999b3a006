#pragma once

#include "snmp/codec.h"

#include <cstdint>
#include <string>
#include <unordered_map>

// SNMPv3 for the simulated devices. Each address has an engine of its own; the user is the same everywhere.
class V3Devices {
public:
    std::string answerTo(std::string_view message, std::uint32_t address); // empty: there is none

private:
    struct Device {
        std::shared_ptr<snmp::EngineClock> clock;
        std::shared_ptr<snmp::V3User> user, unnamed;
    };
    Device& at(std::uint32_t address);

    std::unordered_map<std::uint32_t, Device> m_devices;
};
