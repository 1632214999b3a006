#pragma once

// Processes on other hosts, as configured in "bus" in platform.json.
#include "zarvo_taskmgr/bus_directory.h"

#include <set>
#include <span>

struct RemotePeer {
    BusAddress address;
    std::string endpoint, publicKey;
    std::optional<std::set<u32>> commands; // the commands that it may send; not set: all
};

struct BusKeys {
    std::string publicKey, secretKey;
};

const std::vector<RemotePeer>& remotePeers();
const RemotePeer* findRemotePeer(const BusAddress&);
const RemotePeer* findRemotePeer(std::span<const u8> publicKey); // in the binary form that is transmitted
std::string listenEndpoint(u32 proc); // where other hosts can reach a process of this host; empty: they can't
BusKeys readBusKeys();                // creates them on first use; std::system_error: other users could read them
