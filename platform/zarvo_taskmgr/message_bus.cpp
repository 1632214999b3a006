#include "zarvo_taskmgr/message_bus.h"

#include "tracelog/tracelog.h"
#include "zarvo_taskmgr/bus_directory.h"
#include "zarvo_taskmgr/remote_peers.h"

#include <algorithm>
#include <array>
#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <random>
#include <set>
#include <sys/eventfd.h>
#include <sys/resource.h>
#include <system_error>
#include <thread>
#include <unistd.h>
#include <zmq.hpp>

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

namespace {

constexpr unsigned kFailed = 0x39000003;
constexpr std::size_t kMaxHeader = 128; // with encryption
constexpr int kMaxQueued = 10'000;      // messages for a peer that doesn't read them
constexpr int kLingerMs = 1000;         // time to deliver sent messages when the process ends
constexpr auto kLookInterval = 1s;      // how often a waiting caller checks that its peer is still running
constexpr auto kDoorInterval = 100ms;
constexpr std::size_t kMaxFrames = 7; // in an authentication request; messages have two or three

using Frames = std::vector<zmq::message_t>;

// Returns false if the context was terminated.
bool receive(zmq::socket_t& socket, Frames& frames) {
    frames.clear();
    for (;;) {
        zmq::message_t frame;
        try {
            (void)socket.recv(frame);
        } catch (const zmq::error_t& error) {
            if (error.num() == EINTR) continue;
            return false;
        }
        const bool more = frame.more();
        if (frames.size() < kMaxFrames) frames.push_back(std::move(frame));
        if (!more) return true;
    }
}

// Limits log lines that other processes could cause in large numbers: one a minute for each subject.
bool isWorthALine(const std::string& about) {
    static std::mutex mutex;
    static std::map<std::string, Clock::time_point> next;
    const auto now = Clock::now();
    const std::lock_guard lock(mutex);
    auto& time = next[about];
    if (now < time) return false;
    time = now + 1min;
    return true;
}

// Whether the process may soon run out of file descriptors. A new one always gets the lowest free number.
bool areFilesShort() {
    rlimit files{};
    ::getrlimit(RLIMIT_NOFILE, &files);
    const int next = ::eventfd(0, EFD_CLOEXEC);
    if (next >= 0) ::close(next);
    return next < 0 || static_cast<rlim_t>(next) > files.rlim_cur / 4 * 3;
}

// The socket for other hosts. Unauthenticated connections use up file descriptors, and ZeroMQ aborts a process that has
// none left. So when they become scarce, all connections are closed; peers reconnect automatically.
class Door {
public:
    Door(zmq::socket_t& socket, std::string endpoint) : m_socket(socket), m_endpoint(std::move(endpoint)) {}

    // Returns false if the context was terminated.
    bool awaitMessage() {
        for (zmq::pollitem_t item{m_socket, 0, ZMQ_POLLIN, 0};;) {
            try {
                look();
                if (zmq::poll(&item, 1, kDoorInterval) > 0) return true;
            } catch (const zmq::error_t& error) {
                if (error.num() != EINTR) return false;
            }
        }
    }

private:
    void look() {
        const auto now = Clock::now();
        if (now < m_nextLook) return;
        m_nextLook = now + kDoorInterval;
        const bool isCrowded = areFilesShort();
        if (isCrowded && m_isOpen) {
            if (isWorthALine("strangers"))
                LogProcess::Warn("Connections from other hosts use up the file descriptors: all are closed");
            m_socket.unbind(m_endpoint);
            m_isOpen = false;
        } else if (!isCrowded && !m_isOpen) {
            m_isOpen = ::zmq_bind(m_socket.handle(), m_endpoint.c_str()) == 0; // otherwise at the next check
        }
    }

    zmq::socket_t& m_socket;
    const std::string m_endpoint;
    bool m_isOpen = true;
    Clock::time_point m_nextLook;
};

// Returns false if there is no receiver, or if too many messages are waiting for it.
bool transmit(zmq::socket_t& socket, std::initializer_list<std::string_view> frames) {
    std::size_t left = frames.size();
    for (const auto frame : frames) {
        const auto flags = --left ? zmq::send_flags::sndmore | zmq::send_flags::dontwait : zmq::send_flags::dontwait;
        if (!socket.send(zmq::buffer(frame), flags)) return false;
    }
    return true;
}

std::string newLife() {
    std::array<char, 9> text;
    std::snprintf(text.data(), text.size(), "%08x", std::random_device{}());
    return text.data();
}

// The connection to a process. On this host it lasts as long as that process, to other hosts it is permanent.
struct Peer {
    BusAddress address;
    AddressFile file; // only for processes on this host
    zmq::socket_t socket;

    bool isThere() const {
        if (address.isRemote()) return socket.get(zmq::sockopt::events) & ZMQ_POLLOUT; // connected and authenticated
        return file.life() == address.life;
    }
};

} // namespace

struct MessageBus::Exchange::Impl {
    struct Asked {
        BusAddress peer;
        Clock::time_point deadline;
        u16 callersHandle;
        Answered answered;
        std::optional<ZarvoCmdMSG> request; // sent again when the peer is back
        int missed = 0;                     // number of checks at which the peer wasn't running
        bool isLost = false;                // the peer was unavailable since the request was sent
    };
    struct Ready {
        Result result;
        Answered answered;
    };

    MessageBus::Impl& bus;
    std::map<u16, Asked> awaited; // by request id
    std::deque<Ready> ready;
    std::condition_variable_any changed;
    Clock::time_point nextLook = Clock::now() + kLookInterval;
    Clock::time_point nextEnd = Clock::time_point::max(); // no request times out before this

    void finish(Outcome, u16 callersHandle, Answered, ZarvoCmdMSG answer = {});
    void wait(std::unique_lock<std::mutex>&, const std::stop_token&);
    void giveUp(bool all);
};

struct MessageBus::Impl {
    BusDirectory directory;
    BusAddress self;
    std::function<void(ZarvoCmdMSG)> onRequest;
    std::vector<AddressFile> ownFiles; // released last: a successor must not find our sockets at its address
    zmq::context_t context;

    std::mutex mutex;                          // protects what follows, and is held when sending on the peers' sockets
    std::map<std::pair<u32, u32>, Peer> peers; // on this host, by process and handle
    std::map<std::string, Peer> remotes;       // on other hosts, by address: processes may have the same numbers
    std::map<std::string, Peer> remoteAskers;  // for answers while the connection is still being established
    std::map<u16, Exchange::Impl*> askers;     // by request id
    u16 lastId = static_cast<u16>(std::random_device{}());

    std::vector<std::jthread> readers;

    ~Impl() {
        {
            const std::lock_guard lock(mutex);
            forgetTheDead();
        }
        context.shutdown();
        readers.clear();
        peers.clear();
        remotes.clear();
        remoteAskers.clear();
        context.close();
    }

    zmq::socket_t makeSocket(zmq::socket_type type) {
        zmq::socket_t socket(context, type);
        socket.set(zmq::sockopt::linger, kLingerMs);
        socket.set(zmq::sockopt::sndhwm, kMaxQueued);
        socket.set(zmq::sockopt::rcvhwm, kMaxQueued);
        socket.set(zmq::sockopt::maxmsgsize, static_cast<std::int64_t>(MessageBus::maxBody + kMaxHeader));
        return socket;
    }

    // ---- receiving

    bool listen(u32 proc, u32 handle) {
        const BusAddress address{proc, handle, {}};
        AddressFile file = directory.openOwn(address);
        if (!file.take(self.life)) return false;
        zmq::socket_t socket = makeSocket(zmq::socket_type::pull);
        // Binding would take the address away from a running process, hence the file.
        socket.bind(directory.endpoint(address));
        file.announce();
        ownFiles.push_back(std::move(file));
        readers.emplace_back([this, socket = std::move(socket)]() mutable { read(socket); });
        return true;
    }

    void joinOtherHosts() {
        const std::string endpoint = listenEndpoint(self.proc, self.handle);
        if (endpoint.empty() && remotePeers().empty()) return;
        const BusKeys keys = readBusKeys();
        LogProcess::Info("The public key of this host for other hosts is " + keys.publicKey);

        if (!endpoint.empty()) listenToOtherHosts(endpoint, keys);
        for (const auto& remote : remotePeers()) {
            remotes.emplace(remote.address.text(), connect(remote, keys, true));
            remoteAskers.emplace(remote.address.text(), connect(remote, keys, false));
        }
    }

    void listenToOtherHosts(const std::string& endpoint, const BusKeys& keys) {
        // The authentication handler has to come first: without it, every key would be accepted.
        zmq::socket_t doorkeeper(context, zmq::socket_type::rep);
        doorkeeper.bind("inproc://zeromq.zap.01");
        readers.emplace_back([socket = std::move(doorkeeper)]() mutable { admitPeers(socket); });

        zmq::socket_t socket = makeSocket(zmq::socket_type::pull);
        socket.set(zmq::sockopt::curve_server, true);
        socket.set(zmq::sockopt::curve_secretkey, keys.secretKey);
        // Closes the connections of hosts that have disappeared. ZeroMQ's heartbeat_ttl would also close a connection
        // while a long message arrives over a slow link.
        socket.set(zmq::sockopt::tcp_keepalive, 1);
        socket.set(zmq::sockopt::tcp_keepalive_idle, 10);
        socket.set(zmq::sockopt::tcp_keepalive_intvl, 5);
        socket.set(zmq::sockopt::tcp_keepalive_cnt, 3);
        try {
            socket.bind(endpoint);
        } catch (const zmq::error_t& error) {
            throw std::system_error(error.num(), std::generic_category(), endpoint);
        }
        const std::string bound = socket.get(zmq::sockopt::last_endpoint); // the setting may name an interface
        readers.emplace_back([this, bound, socket = std::move(socket)]() mutable {
            Door door(socket, bound);
            read(socket, &door);
        });
    }

    Peer connect(const RemotePeer& remote, const BusKeys& keys, bool onlyWhileConnected) {
        zmq::socket_t socket = makeSocket(zmq::socket_type::push);
        socket.set(zmq::sockopt::curve_serverkey, remote.address.life);
        socket.set(zmq::sockopt::curve_publickey, keys.publicKey);
        socket.set(zmq::sockopt::curve_secretkey, keys.secretKey);
        socket.set(zmq::sockopt::immediate, onlyWhileConnected);
        socket.set(zmq::sockopt::heartbeat_ivl, 5'000);
        socket.set(zmq::sockopt::heartbeat_timeout, 15'000);
        socket.set(zmq::sockopt::connect_timeout, 5'000); // the system's own attempts become rare during an outage
        socket.set(zmq::sockopt::handshake_ivl, 10'000);  // a host that refuses the key doesn't answer
        socket.connect(remote.endpoint);
        return {remote.address, {}, std::move(socket)};
    }

    // Accepts the configured keys. The messages of a connection then contain its key as the user.
    static void admitPeers(zmq::socket_t& socket) {
        for (Frames question; receive(socket, question);) {
            const std::string key =
                question.size() == kMaxFrames ? findKnownKey({question[6].data<u8>(), question[6].size()}) : "";
            if (key.empty() && isWorthALine("unknown hosts"))
                LogProcess::Warn("Host " + question[3].to_string() + " was refused: its key is unknown");
            // After "300" the other host keeps trying, so its key can be entered later; after "400" it would give up.
            transmit(socket, {"1.0", question[1].to_string_view(), key.empty() ? "300" : "200",
                              key.empty() ? "unknown key" : "OK", key, ""});
        }
    }

    void read(zmq::socket_t& socket, Door* ofOtherHosts = nullptr) {
        for (Frames frames; (!ofOtherHosts || ofOtherHosts->awaitMessage()) && receive(socket, frames);) {
            auto sender = BusAddress::parse(frames[0].to_string_view());
            if (sender && ofOtherHosts) {
                const RemotePeer* peer = findRemotePeer(*sender, frames[0].gets("User-Id"));
                if (!peer) {
                    if (isWorthALine("unknown processes"))
                        LogProcess::Warn("Process " + std::to_string(sender->proc) + " of host " +
                                         frames[0].gets("Peer-Address") + " is not in the settings: it is ignored");
                    continue;
                }
                sender = peer->address;
            } else if (sender && sender->life.size() != BusAddress::lifeLength) {
                sender.reset();
            }
            auto msg = sender && frames.size() > 1
                           ? ZarvoCmdMSG::fromWire({frames[1].data<std::byte>(), frames[1].size()})
                           : std::nullopt;
            if (!msg) {
                if (isWorthALine("malformed messages")) LogProcess::Warn("A malformed message was dropped");
                continue;
            }
            msg->m_returnAddress = sender->text();
            if (msg->header.frameType == FrameType::answer) {
                takeAnswer(*sender, std::move(*msg), frames.size() > 2);
                continue;
            }
            try {
                onRequest(std::move(*msg));
            } catch (const std::exception& error) {
                LogProcess::Error(kFailed, std::string("A command could not be accepted: ") + error.what());
            }
        }
    }

    void takeAnswer(const BusAddress& sender, ZarvoCmdMSG msg, bool refused) {
        const std::lock_guard lock(mutex);
        const u16 id = msg.header.dstCmdHandle;
        const auto asker = askers.find(id);
        if (asker == askers.end()) return;
        auto& exchange = *asker->second;
        const auto asked = exchange.awaited.find(id);
        // Not the address itself: a process with two addresses uses the first one as the sender.
        if (asked->second.peer.life != sender.life) return;
        if (refused) msg = {};
        exchange.finish(refused ? Outcome::noAnswer : Outcome::answered, asked->second.callersHandle,
                        std::move(asked->second.answered), std::move(msg));
        exchange.awaited.erase(asked);
        askers.erase(asker);
    }

    // ---- sending; the caller must hold the mutex

    u16 newRequestId() { // 0: all are in use
        if (askers.size() >= UINT16_MAX) return 0;
        while (++lastId == 0 || askers.contains(lastId)) {
        }
        return lastId;
    }

    bool isThere(const BusAddress& address) {
        if (address.isRemote()) return remotes.at(address.text()).isThere();
        const auto peer = peers.find({address.proc, address.handle});
        return peer != peers.end() && peer->second.address == address && peer->second.isThere();
    }

    // Messages that are still queued for a dead process must not reach its successor.
    void forgetTheDead() {
        for (auto entry = peers.begin(); entry != peers.end();) {
            auto& peer = entry->second;
            if (peer.isThere()) {
                ++entry;
            } else {
                peer.socket.set(zmq::sockopt::linger, 0);
                entry = peers.erase(entry);
            }
        }
    }

    Peer* find(u32 proc, u32 handle) {
        if (Peer* peer = findHere(proc, handle)) return peer;
        for (const RemotePeer& remote : remotePeers()) { // the first one in the settings that is running
            if (remote.address.proc != proc || remote.address.handle != handle) continue;
            const auto peer = remotes.find(remote.address.text());
            if (peer != remotes.end() && peer->second.isThere()) return &peer->second;
        }
        return nullptr;
    }

    Peer* findHere(u32 proc, u32 handle) {
        const auto known = peers.find({proc, handle});
        if (known != peers.end() && known->second.isThere()) return &known->second;

        forgetTheDead();
        BusAddress address{proc, handle, {}};
        AddressFile file = directory.open(address);
        address.life = file.life();
        if (address.life.empty()) return nullptr;
        zmq::socket_t socket = makeSocket(zmq::socket_type::push);
        socket.connect(directory.endpoint(address));
        return &peers.emplace(std::pair(proc, handle), Peer{address, std::move(file), std::move(socket)}).first->second;
    }

    Peer* receiverOf(const ZarvoCmdMSG& msg) {
        // An answer goes to the process that sent the request, whatever address its header contains.
        if (const auto asker = BusAddress::parse(msg.m_returnAddress);
            asker && msg.header.frameType == FrameType::answer) {
            if (asker->isRemote()) return &remoteAskers.at(msg.m_returnAddress);
            Peer* peer = findHere(asker->proc, asker->handle);
            return peer && peer->address == *asker ? peer : nullptr;
        }
        const u32 proc = msg.header.dstProcId, handle = msg.header.dstProcHandle;
        if (proc == 0) return nullptr;
        if (Peer* peer = find(proc, handle); peer || handle != 0) return peer;
        for (const u32 other : directory.handlesOf(proc))
            if (Peer* peer = find(proc, other)) return peer;
        for (const auto& remote : remotePeers())
            if (remote.address.proc != proc)
                continue;
            else if (Peer* peer = find(proc, remote.address.handle))
                return peer;
        return nullptr;
    }

    // Returns the receiver, or null if there is none.
    const Peer* send(const ZarvoCmdMSG& msg, bool isRefusal = false) {
        const auto failed = [&](const std::string& why) {
            if (!isRefusal) // a caller that doesn't read its answers could fill the log with these
                LogProcess::Error(kFailed, "Command " + std::to_string(msg.header.cmdCode) + " was not sent: " + why);
            return nullptr;
        };
        if (msg.body.size() > maxBody) return failed("too long");
        try {
            Peer* peer = receiverOf(msg);
            if (!peer) return nullptr;
            const std::string sender = self.text(), wire = msg.toWire();
            const bool isSent =
                isRefusal ? transmit(peer->socket, {sender, wire, "refused"}) : transmit(peer->socket, {sender, wire});
            return isSent ? peer : failed("process " + peer->address.text() + " accepts no more messages");
        } catch (const std::exception& error) { // for example because there are no sockets or file descriptors left
            return failed(error.what());
        }
    }
};

// ---- the bus

MessageBus::MessageBus(CProcID process, std::function<void(ZarvoCmdMSG)> onRequest) : m_impl(std::make_unique<Impl>()) {
    auto& bus = *m_impl;
    bus.onRequest = std::move(onRequest);
    bus.self = {process.procId, process.procHandle, newLife()};
    if (process.procId == 0) { // it receives no requests, so any free address will do
        while (!bus.listen(0, bus.self.handle)) ++bus.self.handle;
        return;
    }
    addAddress(process);
    bus.joinOtherHosts();
}

MessageBus::~MessageBus() = default;

void MessageBus::addAddress(CProcID process) {
    if (!m_impl->listen(process.procId, process.procHandle))
        throw std::system_error(EADDRINUSE, std::generic_category(),
                                "process " + BusAddress{process.procId, process.procHandle, {}}.text());
}

bool MessageBus::send(ZarvoCmdMSG msg) {
    const std::lock_guard lock(m_impl->mutex);
    return m_impl->send(msg) != nullptr;
}

bool MessageBus::isThere(CProcID process) {
    const std::lock_guard lock(m_impl->mutex);
    return m_impl->find(process.procId, process.procHandle) != nullptr;
}

void MessageBus::refuse(const ZarvoCmdMSG& request) {
    const std::lock_guard lock(m_impl->mutex);
    m_impl->send(request.answer({}, 0), true);
}

MessageBus::Outcome MessageBus::ask(ZarvoCmdMSG request, ZarvoCmdMSG& answer, std::chrono::seconds timeout) {
    Exchange exchange(*this);
    exchange.ask(std::move(request), timeout);
    auto result = exchange.next();
    answer = std::move(result->answer);
    return result->outcome;
}

bool MessageBus::mayCommand(const ZarvoCmdMSG& msg) {
    const auto sender = BusAddress::parse(msg.m_returnAddress);
    if (!sender || !sender->isRemote()) return true; // this process, or another one of the same user
    const RemotePeer* peer = findRemotePeer(*sender);
    if (peer && (!peer->commands || peer->commands->contains(msg.header.cmdCode))) return true;
    if (isWorthALine(sender->text()))
        LogProcess::Warn("Command " + std::to_string(msg.header.cmdCode) + " of process " + sender->text() +
                         " is refused: the settings don't allow it for that host");
    return false;
}

// ---- an exchange

MessageBus::Exchange::Exchange(MessageBus& bus) : m_impl(std::make_unique<Impl>(*bus.m_impl)) {}

MessageBus::Exchange::~Exchange() {
    const std::lock_guard lock(m_impl->bus.mutex);
    for (const auto& [id, asked] : m_impl->awaited) m_impl->bus.askers.erase(id);
}

void MessageBus::Exchange::ask(ZarvoCmdMSG request, std::chrono::seconds timeout, Answered answered) {
    auto& exchange = *m_impl;
    auto& bus = exchange.bus;
    // Held until the request is registered, because its answer could arrive before that.
    const std::lock_guard lock(bus.mutex);
    if (ZarvoIsExit()) return exchange.finish(Outcome::noAnswer, request.header.srcCmdHandle, std::move(answered));
    const u16 callersHandle = std::exchange(request.header.srcCmdHandle, bus.newRequestId());
    const u16 id = request.header.srcCmdHandle;
    const Peer* peer = id != 0 ? bus.send(request) : nullptr;
    if (!peer && (id == 0 || !answered)) return exchange.finish(Outcome::notSent, callersHandle, std::move(answered));
    const auto deadline = Clock::now() + timeout;
    Impl::Asked asked{peer ? peer->address : BusAddress(), deadline, callersHandle, std::move(answered), {}};
    if (asked.answered) asked.request = std::move(request);
    exchange.awaited.emplace(id, std::move(asked));
    exchange.nextEnd = std::min(exchange.nextEnd, deadline);
    bus.askers.emplace(id, m_impl.get());
}

std::optional<MessageBus::Exchange::Result> MessageBus::Exchange::next() {
    auto& exchange = *m_impl;
    std::unique_lock lock(exchange.bus.mutex);
    while (exchange.ready.empty()) {
        if (exchange.awaited.empty()) return {};
        exchange.wait(lock, ZarvoExitToken());
    }
    auto result = std::move(exchange.ready.front().result);
    exchange.ready.pop_front();
    return result;
}

void MessageBus::Exchange::callBack(const std::stop_token& stop) {
    auto& exchange = *m_impl;
    std::unique_lock lock(exchange.bus.mutex);
    for (;;) {
        if (exchange.ready.empty()) {
            if (stop.stop_requested() && exchange.awaited.empty()) return;
            exchange.wait(lock, stop);
            continue;
        }
        auto [result, answered] = std::move(exchange.ready.front());
        exchange.ready.pop_front();
        lock.unlock();
        try {
            answered(std::move(result));
        } catch (const std::exception& error) {
            LogProcess::Error(kFailed, std::string("An answer could not be processed: ") + error.what());
        }
        answered = {}; // objects that it contains may be destroyed here, and send new requests
        lock.lock();
    }
}

void MessageBus::Exchange::Impl::finish(Outcome outcome, u16 callersHandle, Answered answered, ZarvoCmdMSG answer) {
    answer.header.dstCmdHandle = callersHandle; // identifies the request, even if there is no answer
    ready.push_back({{outcome, std::move(answer)}, std::move(answered)});
    changed.notify_one();
}

void MessageBus::Exchange::Impl::wait(std::unique_lock<std::mutex>& lock, const std::stop_token& stop) {
    // A copy, because other threads change them in the meantime.
    const Clock::time_point wake = std::min(nextLook, nextEnd);
    changed.wait_until(lock, stop, wake, [this] { return !ready.empty(); });
    giveUp(stop.stop_requested());
}

// Ends requests that have timed out or can't be answered any more. The latter takes two checks, because the last answer
// of a process may still be on its way when it has ended.
void MessageBus::Exchange::Impl::giveUp(bool all) {
    const auto now = Clock::now();
    const bool isTimeToLook = now >= nextLook;
    if (!all && !isTimeToLook && now < nextEnd) return;
    if (isTimeToLook) nextLook = now + kLookInterval;
    nextEnd = Clock::time_point::max();
    std::set<std::pair<u16, u16>> absent; // processes; thousands of requests may be waiting for the same one
    for (auto entry = awaited.begin(); entry != awaited.end();) {
        auto& [id, asked] = *entry;
        const bool isGone = isTimeToLook && !bus.isThere(asked.peer);
        asked.isLost = asked.isLost || isGone; // a process on another host has the same address when it is back
        if (!asked.request) {
            asked.missed += isGone;
        } else if (isTimeToLook && asked.isLost && !all) {
            const std::pair process{asked.request->header.dstProcId, asked.request->header.dstProcHandle};
            if (const Peer* successor = absent.contains(process) ? nullptr : bus.send(*asked.request)) {
                asked.peer = successor->address;
                asked.isLost = false;
            } else {
                absent.insert(process);
            }
        }
        if (!all && now < asked.deadline && asked.missed < 2) {
            nextEnd = std::min(nextEnd, asked.deadline);
            ++entry;
        } else {
            finish(Outcome::noAnswer, asked.callersHandle, std::move(asked.answered));
            bus.askers.erase(id);
            entry = awaited.erase(entry);
        }
    }
}
