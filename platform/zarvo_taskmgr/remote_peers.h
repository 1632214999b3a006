#pragma once

// Processes on other hosts, as configured in "bus" in platform.json.
#include "zarvo_taskmgr/bus_directory.h"

#include <set>
#include <span>

struct RemotePeer {
    BusAddress address; // with the public key of its host
    std::string endpoint;
    std::optional<std::set<u32>> commands; // the commands that it may send; not set: all
};

struct BusKeys {
    std::string publicKey, secretKey;
};

const std::vector<RemotePeer>& remotePeers();
const RemotePeer* findRemotePeer(const BusAddress&);
// The sender of a message. All processes of a host have its key. A process with two addresses sends from the first,
// even if only the second is configured.
const RemotePeer* findRemotePeer(const BusAddress& sender, std::string_view publicKey);
std::string findKnownKey(std::span<const u8> publicKey); // from the binary form that is transmitted; empty: unknown
std::string listenEndpoint(u32 proc, u32 handle);        // where other hosts can reach this process; empty: they can't
BusKeys readBusKeys(); // creates them on first use; std::system_error: other users could read them
