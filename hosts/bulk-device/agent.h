#pragma once

#include "snmp/values.h"

#include <chrono>
#include <string>
#include <utility>
#include <vector>

// The objects below one arc. Called by the thread that serves the agent.
class Mib {
public:
    explicit Mib(std::string_view arc) : arc(arc) {}
    virtual ~Mib() = default;

    virtual const Vb* find(const Oid&) const = 0;
    virtual const Vb* next(const Oid&) const = 0;

    struct Refusal {
        int status = 0; // of SNMPv2; 0: the whole SET can be stored
        std::size_t binding = 0;
    };
    virtual Refusal check(const std::vector<Vb>& set) const = 0;
    virtual void store(const std::vector<Vb>& set) = 0;

    const Oid arc;
};

struct AgentSettings {
    std::string listen;                     // "127.0.0.21:1161"
    std::string directory;                  // for the agent's own files
    std::vector<std::string> configuration; // lines of snmpd.conf
};

// Net-SNMP's agent, v1, v2c and SNMPv3. There is one in a process.
void startAgent(const AgentSettings&, const std::vector<Mib*>&); // throws if it can't listen
void serveAgent(std::chrono::milliseconds atMost);               // answers received requests, or waits that long
void sendTrap(const Oid& trap, const std::vector<Vb>&);          // to the receivers in the configuration
