/*
 * Reads peers, listening endpoints and the key pair as the "bus" settings describe them, and finds
 * peers by address, by sender and key, or by binary key. The settings and the peer list are read
 * once and then kept, so pointers to peers stay valid, and later changes of the configuration have
 * no effect until a restart.
 */
#include "zarvo_taskmgr/remote_peers.h"

#include "tracelog/tracelog.h"
#include "zarvo_cipher/key_file.h"
#include "zarvo_sdk/node.h"
#include "zarvo_sdk/server_paths.h"

#include <algorithm>
#include <array>
#include <json/value.h>
#include <sys/stat.h>
#include <system_error>
#include <unistd.h>
#include <zmq.h>

namespace {

constexpr std::size_t kKeyLength = BusAddress::keyLength; // as text

[[noreturn]] void fail(int error, const std::string& what) {
    throw std::system_error(error, std::generic_category(), what);
}

const Json::Value& settings() {
    static const Json::Value bus = ns_zarvosdk_wrap::NodeSettings()["bus"];
    return bus;
}

RemotePeer readPeer(const Json::Value& entry) {
    RemotePeer peer;
    peer.address = {entry["proc"].asUInt(), entry["handle"].asUInt(), entry["publicKey"].asString()};
    peer.endpoint = entry["endpoint"].asString();
    if (!peer.address.isRemote()) fail(EINVAL, "no public key of process " + peer.address.text());
    // An empty list still sets the optional, so it allows no command, while a missing list allows
    // all.
    if (entry.isMember("commands")) {
        auto& commands = peer.commands.emplace();
        // Base 0 accepts several notations: "16" and "0x10" both give 16, but "010" gives 8. Text
        // that isn't a number throws.
        for (const auto& code : entry["commands"])
            commands.insert(static_cast<u32>(std::stoul(code.asString(), nullptr, 0)));
    }
    return peer;
}

std::string makeSecretKey() {
    // The library ends each key with a zero byte, which needs the extra element.
    std::array<char, kKeyLength + 1> publicKey{}, secretKey{};
    ::zmq_curve_keypair(publicKey.data(), secretKey.data());
    return secretKey.data();
}

} // namespace

const std::vector<RemotePeer>& remotePeers() {
    static const auto peers = [] {
        std::vector<RemotePeer> list;
        // If an entry is refused, the exception leaves the static uninitialised, and the next call
        // tries again.
        for (const auto& entry : settings()["peers"]) list.push_back(readPeer(entry));
        return list;
    }();
    return peers;
}

const RemotePeer* findRemotePeer(const BusAddress& address) {
    const auto& peers = remotePeers();
    const auto peer = std::ranges::find(peers, address, &RemotePeer::address);
    return peer != peers.end() ? &*peer : nullptr;
}

const RemotePeer* findRemotePeer(const BusAddress& sender, std::string_view publicKey) {
    // The first peer with this process number and key is kept until one with the exact handle
    // replaces it. With handles 1 and 2 configured, sender 2 gets the second, and sender 3 gets
    // the first.
    const RemotePeer* found = nullptr;
    for (const RemotePeer& peer : remotePeers())
        if (peer.address.proc == sender.proc && peer.address.life == publicKey &&
            (!found || peer.address.handle == sender.handle))
            found = &peer;
    return found;
}

std::string findKnownKey(std::span<const u8> publicKey) {
    const auto& peers = remotePeers();
    const auto peer = std::ranges::find_if(peers, [&](const RemotePeer& p) {
        std::array<u8, 32> key;
        return ::zmq_z85_decode(key.data(), p.address.life.c_str()) && std::ranges::equal(key, publicKey);
    });
    return peer != peers.end() ? peer->address.life : "";
}

std::string listenEndpoint(u32 proc, u32 handle) {
    const auto& listen = settings()["listen"];
    if (!listen.isObject()) return listen.asString();
    const std::string process = std::to_string(proc);
    // The entry for the exact handle wins over that of the process: for 7 and 2, "7.2" is tried,
    // then "7". Without either, the result is empty.
    return listen.get(process + '.' + std::to_string(handle), listen[process]).asString();
}

BusKeys readBusKeys() {
    const std::string path = ZarvoGetConfFullPath(settings().get("secretKeyFile", "bus.key").asString());
    BusKeys keys{std::string(kKeyLength, '\0'), readOrMakeKeyFile(path, 0600, makeSecretKey).substr(0, kKeyLength)};
    // This also covers a file that existed before. Any permission for group or others is refused:
    // 0600 passes, 0640 doesn't.
    struct stat status {};
    if (::stat(path.c_str(), &status) != 0 || status.st_uid != ::geteuid() || status.st_mode & 077)
        fail(EPERM, "must only be readable by its owner: " + path);
    if (keys.secretKey.size() != kKeyLength || ::zmq_curve_public(keys.publicKey.data(), keys.secretKey.c_str()) != 0)
        fail(EINVAL, "no secret key in " + path);
    return keys;
}
