#pragma once

// Processes on other hosts, as "bus" in platform.json lists them.
#include "zarvo_taskmgr/bus_directory.h"

#include <set>
#include <span>

struct RemotePeer {
    BusAddress address;
    std::string endpoint, publicKey;
    std::optional<std::set<u32>> commands; // the only ones that it may give; none listed: all
};

struct BusKeys {
    std::string publicKey, secretKey;
};

const std::vector<RemotePeer>& remotePeers();
const RemotePeer* findRemotePeer(const BusAddress&);
const RemotePeer* findRemotePeer(std::span<const u8> publicKey); // as it travels
std::string listenEndpoint(u32 proc); // where a process of this host can be reached from others; empty: nowhere
BusKeys readBusKeys();                // makes them at first use; std::system_error: others could read them
