#include "snmp/session.h"
#include "snmp/engines.h"
#include "snmp/udp_socket.h"
#include <array>
#include <climits>
#include <condition_variable>
#include <mutex>
#include <poll.h>
#include <set>
#include <sys/eventfd.h>
#include <system_error>
#include <unistd.h>
#include <unordered_map>

using Clock = std::chrono::steady_clock;

namespace {

std::int32_t randomId() { // 31 bits that can't be guessed, because answers are only identified by them
    thread_local std::array<std::int32_t, 64> ids; // read together, because each read is a system call
    thread_local std::size_t left = 0;
    if (left == 0) {
        if (::getentropy(ids.data(), sizeof ids) != 0) throw std::system_error(errno, std::generic_category());
        left = ids.size();
    }
    return ids[--left] & INT32_MAX;
}

struct Request {
    int type;
    Pdu pdu;
    SnmpTarget target;
    Snmp::Callback done;
    std::int32_t id = 0;

    // Protected by the session's mutex:
    std::shared_ptr<snmp::V3User> user; // SNMPv3; null until the device's engine is discovered
    bool timeLearnt = false;            // it was repeated with the engine's new time
    int triesLeft = 0;
    Clock::time_point deadline{};

    bool isV3() const { return target.get_version() == version3; }
    std::chrono::milliseconds timeout() const {
        return std::chrono::milliseconds(10) * (target.get_timeout() > 0 ? target.get_timeout() : 100);
    }

    // The message to send now. For SNMPv3, it contains the engine's time. Empty: it can't be encoded.
    std::string message(const std::shared_ptr<snmp::V3User>& keys) const {
        snmp::Envelope envelope{.version = target.get_version(), .id = id};
        if (!isV3()) {
            envelope.community = type == Pdu::Set ? target.get_writecommunity() : target.get_readcommunity();
            return snmp::encode(envelope, type, pdu);
        }
        if (keys) return snmp::encode(envelope, type, pdu, *keys);
        return snmp::encode(envelope, Pdu::Get, {}, *snmp::makeUser(std::make_shared<snmp::EngineClock>(), {}, {}));
    }
};
using RequestPtr = std::shared_ptr<Request>;

} // namespace

struct Snmp::Impl {
    Impl(Snmp& session, std::uint16_t port) : m_session(session), m_socket(port) {}
    ~Impl() { close(m_wake); }

    int start(int type, const Pdu&, const SnmpTarget&, Callback);
    int startAndWait(int type, Pdu&, const SnmpTarget&);
    // With `finished`: until that is set.
    int process(std::optional<Clock::time_point> limit, const bool* finished = nullptr);
    void stopEvents();

    Snmp& m_session;
    const snmp::UdpSocket m_socket;

private:
    using Keys = std::shared_ptr<snmp::V3User>;
    struct Expired {
        std::vector<std::pair<RequestPtr, Keys>> again;
        std::vector<RequestPtr> unanswered;
    };

    Expired takeExpired(Clock::time_point now);
    std::string_view receive(Clock::time_point until, std::span<char> buffer);
    int answered(std::string_view message, const snmp::Envelope&, const RequestPtr&, const Keys&);
    int answeredV3(std::string_view message, const snmp::Envelope&, const RequestPtr&, const Keys&);
    int engineFound(const snmp::V3User& reader, const RequestPtr&, Pdu report);
    bool sendAgain(const RequestPtr&, const Keys&, bool timeLearnt);
    int finish(const RequestPtr&, int reason, Pdu answer);

    // The caller must hold the mutex:
    void schedule(Request&);
    bool isOpen(const RequestPtr&) const;
    void remove(const Request&);
    void wakeAll();
    void wakeSleeper();

    const int m_wake = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC); // wakes the thread that waits at the socket

    std::mutex m_mutex; // protects everything below; never held while encoding, sending or in a callback
    std::unordered_map<std::int32_t, RequestPtr> m_requests;
    std::set<std::pair<Clock::time_point, std::int32_t>> m_deadlines;

    static constexpr Clock::time_point awake = Clock::time_point::min();

    // Only one thread at a time waits at the socket. After each message, the next thread takes its place.
    std::condition_variable m_place;
    bool m_placeTaken = false;
    int m_waiting = 0;
    bool m_stopped = false;
    Clock::time_point m_sleepsUntil = awake;
    // When the socket was last empty: requests that were due by then have no answer.
    Clock::time_point m_emptied = awake;
};

int Snmp::Impl::start(int type, const Pdu& pdu, const SnmpTarget& target, Callback done) {
    if (!target.valid()) return snmp::NoTarget;
    if (!m_socket.usable()) return snmp::Failed;
    const auto request = std::make_shared<Request>(type, pdu, target, std::move(done));
    request->triesLeft = target.get_retry();
    if (request->isV3() && !target.get_security_name().empty()) {
        auto& engines = snmp::Engines::instance();
        const OctetStr engineId =
            target.get_engine_id().empty() ? engines.at(target.get_address()) : target.get_engine_id();
        if (!engineId.empty()) request->user = engines.user(engineId, target.get_security_name(), target.get_address());
        const bool sendable = engineId.empty() ? !snmp::encode({}, type, pdu).empty() : request->user != nullptr;
        if (!sendable) return snmp::Failed;
    }

    std::string message;
    for (bool added = false; !added;) {
        request->id = randomId();
        message = request->message(request->user);
        if (message.empty()) return snmp::Failed;
        const std::lock_guard lock(m_mutex);
        added = m_requests.emplace(request->id, request).second;
        if (added) schedule(*request);
    }
    m_socket.send(std::move(message), target.get_address());
    return snmp::Ok;
}

int Snmp::Impl::startAndWait(int type, Pdu& pdu, const SnmpTarget& target) {
    bool finished = false;
    int result = snmp::Failed;
    Pdu answer;
    const int started = start(type, pdu, target, [&](int reason, Snmp&, const Pdu& received, const SnmpTarget&) {
        if (reason == snmp::Answered) answer = received;
        const std::lock_guard lock(m_mutex);
        result = reason == snmp::Answered ? snmp::Ok : reason;
        finished = true;
        wakeAll();
    });
    if (started != snmp::Ok) return started;
    snmp::UdpSocket::sendGathered();
    process({}, &finished);
    if (result == snmp::Ok) pdu = std::move(answer);
    return result;
}

int Snmp::Impl::process(std::optional<Clock::time_point> limit, const bool* finished) {
    thread_local std::vector<char> buffer(snmp::maxReceived);
    std::unique_lock lock(m_mutex);
    for (bool first = true; finished ? !*finished : limit || !m_requests.empty(); first = false) {
        const auto now = Clock::now();
        if (!finished && (m_stopped || (!first && limit && now >= *limit))) break;
        if (m_placeTaken) {
            ++m_waiting;
            if (limit)
                m_place.wait_until(lock, *limit);
            else
                m_place.wait(lock);
            --m_waiting;
            continue;
        }

        m_placeTaken = true;
        const Expired expired = takeExpired(m_emptied);
        auto until = limit.value_or(Clock::time_point::max());
        if (!m_deadlines.empty()) until = std::min(until, m_deadlines.begin()->first);
        if (!expired.again.empty() || !expired.unanswered.empty()) until = now;
        m_sleepsUntil = until;
        lock.unlock();
        const std::string_view message = receive(until, buffer);
        const auto envelope = snmp::readEnvelope(message);
        lock.lock();
        m_sleepsUntil = awake;
        if (message.empty()) m_emptied = Clock::now();
        m_placeTaken = false;
        if (m_waiting) m_place.notify_one();
        RequestPtr request;
        Keys keys;
        if (envelope) {
            const auto found = m_requests.find(envelope->id);
            if (found != m_requests.end() && found->second->target.get_version() == envelope->version) {
                request = found->second;
                keys = request->user;
            }
        }
        lock.unlock();

        int callbacks = 0;
        for (const auto& [late, lateKeys] : expired.again)
            m_socket.send(late->message(lateKeys), late->target.get_address());
        if (request) callbacks += answered(message, *envelope, request, keys);
        for (const auto& late : expired.unanswered) {
            const Callback done = std::move(late->done);
            done(snmp::Timeout, m_session, late->pdu, late->target);
            ++callbacks;
        }
        if (callbacks && !finished) return callbacks;
        lock.lock();
    }
    if (!m_placeTaken && m_waiting) m_place.notify_one(); // this thread may have received the signal
    return 0;
}

void Snmp::Impl::stopEvents() {
    const std::lock_guard lock(m_mutex);
    m_stopped = true;
    wakeAll();
}

Snmp::Impl::Expired Snmp::Impl::takeExpired(Clock::time_point now) {
    // After these, a message is read, so that a thousand silent devices don't delay the others.
    constexpr int atOnce = 16;
    Expired expired;
    for (int i = 0; i < atOnce && !m_deadlines.empty() && m_deadlines.begin()->first <= now; ++i) {
        const RequestPtr request = m_requests.at(m_deadlines.begin()->second);
        if (request->triesLeft-- > 0) {
            m_deadlines.erase(m_deadlines.begin());
            schedule(*request);
            expired.again.emplace_back(request, request->user);
        } else {
            remove(*request);
            expired.unanswered.push_back(request);
        }
    }
    return expired;
}

std::string_view Snmp::Impl::receive(Clock::time_point until, std::span<char> buffer) {
    ssize_t size = m_socket.receive(buffer);
    const auto now = Clock::now();
    if (size < 0 && until > now) {
        const bool forEver = until == Clock::time_point::max();
        const auto rest = std::chrono::ceil<std::chrono::milliseconds>(until - now).count();
        pollfd wait[] = {{m_socket.fd(), POLLIN, 0}, {m_wake, POLLIN, 0}};
        poll(wait, std::size(wait), forEver ? -1 : static_cast<int>(std::min<long>(rest, INT_MAX)));
        eventfd_t woken;
        if (wait[1].revents) eventfd_read(m_wake, &woken);
        size = m_socket.receive(buffer);
    }
    return size > 0 ? std::string_view(buffer.data(), size) : std::string_view();
}

// Answers are identified by version and id, not by their sender, because devices with several interfaces may answer
// from another one.
int Snmp::Impl::answered(std::string_view message, const snmp::Envelope& envelope, const RequestPtr& request,
                         const Keys& keys) {
    if (request->isV3()) return answeredV3(message, envelope, request, keys);
    Pdu answer;
    if (!snmp::decode(message, answer) || answer.get_type() != Pdu::Response) return 0;
    return finish(request, snmp::Answered, std::move(answer));
}

int Snmp::Impl::answeredV3(std::string_view message, const snmp::Envelope& envelope, const RequestPtr& request,
                           const Keys& keys) {
    const bool ofUser = envelope.user == request->target.get_security_name();
    const bool ofEngine = keys && envelope.engineId == snmp::engineId(*keys);
    const Keys reader = ofUser && ofEngine ? keys
                                           : snmp::Engines::instance().keylessUser(envelope.engineId, envelope.user,
                                                                                   request->target.get_address());
    Pdu answer;
    const auto id = snmp::decode(std::string(message), answer, *reader);
    if (!id) return 0;
    if (answer.get_type() == Pdu::Report) {
        if (!keys) return engineFound(*reader, request, std::move(answer));
        if (!ofUser) return 0; // a second answer to the discovery of the engine
        if (snmp::usmReport(answer) == snmp::NotInTimeWindow && sendAgain(request, keys, true)) return 0;
        return finish(request, snmp::Answered, std::move(answer));
    }
    if (answer.get_type() != Pdu::Response || reader != keys || *id != request->id) return 0;
    const int level = request->pdu.get_security_level();
    if (envelope.level != (level ? level : snmp::securityLevel(*keys))) return 0;
    return finish(request, snmp::Answered, std::move(answer));
}

int Snmp::Impl::engineFound(const snmp::V3User& reader, const RequestPtr& request, Pdu report) {
    const std::string_view engineId = snmp::engineId(reader);
    if (engineId.empty()) return 0;
    auto& engines = snmp::Engines::instance();
    engines.found(request->target.get_address(), reader);
    const OctetStr& user = request->target.get_security_name();
    if (user.empty()) return finish(request, snmp::Answered, std::move(report));
    const Keys keys = engines.user(engineId, user, request->target.get_address());
    return keys && sendAgain(request, keys, false) ? 0 : finish(request, snmp::Failed, request->pdu);
}

// For SNMPv3, when the engine or its time has become known. For a new time, this is only done once.
bool Snmp::Impl::sendAgain(const RequestPtr& request, const Keys& keys, bool timeLearnt) {
    const std::string message = request->message(keys);
    if (message.empty()) return false;
    {
        const std::lock_guard lock(m_mutex);
        if (!isOpen(request)) return true;
        if (timeLearnt && std::exchange(request->timeLearnt, true)) return false;
        request->user = keys;
        m_deadlines.erase({request->deadline, request->id});
        schedule(*request);
    }
    m_socket.send(message, request->target.get_address());
    return true;
}

int Snmp::Impl::finish(const RequestPtr& request, int reason, Pdu answer) {
    Callback done;
    {
        const std::lock_guard lock(m_mutex);
        if (!isOpen(request)) return 0;
        remove(*request);
        done = std::move(request->done);
    }
    // So that the PDU can be sent again unchanged.
    answer.set_security_level(request->pdu.get_security_level());
    answer.set_context_name(request->pdu.get_context_name());
    answer.set_context_engine_id(request->pdu.get_context_engine_id());
    done(reason, m_session, answer, request->target);
    return 1;
}

void Snmp::Impl::schedule(Request& request) {
    request.deadline = Clock::now() + request.timeout();
    m_deadlines.emplace(request.deadline, request.id);
    if (request.deadline < m_sleepsUntil) wakeSleeper();
}

bool Snmp::Impl::isOpen(const RequestPtr& request) const {
    const auto found = m_requests.find(request->id);
    return found != m_requests.end() && found->second == request;
}

void Snmp::Impl::remove(const Request& request) {
    m_deadlines.erase({request.deadline, request.id});
    m_requests.erase(request.id);
    if (m_requests.empty()) wakeAll(); // threads that wait without a limit must return
}

void Snmp::Impl::wakeAll() {
    if (m_waiting) m_place.notify_all();
    wakeSleeper();
}

void Snmp::Impl::wakeSleeper() {
    if (m_sleepsUntil == awake) return;
    m_sleepsUntil = awake;
    eventfd_write(m_wake, 1);
}

// ---- the session

Snmp::Snmp(int& status, std::uint16_t port) : m_impl(std::make_unique<Impl>(*this, port)) {
    status = m_impl->m_socket.usable() ? snmp::Ok : snmp::Failed;
}

Snmp::~Snmp() = default;

int Snmp::get(const Pdu& pdu, const SnmpTarget& target, Callback done) {
    return m_impl->start(Pdu::Get, pdu, target, std::move(done));
}
int Snmp::get(Pdu& pdu, const SnmpTarget& target) { return m_impl->startAndWait(Pdu::Get, pdu, target); }
int Snmp::get_next(Pdu& pdu, const SnmpTarget& target) { return m_impl->startAndWait(Pdu::GetNext, pdu, target); }
int Snmp::set(Pdu& pdu, const SnmpTarget& target) { return m_impl->startAndWait(Pdu::Set, pdu, target); }

int Snmp::SNMPProcessEvents(std::optional<std::chrono::milliseconds> limit) {
    return m_impl->process(limit ? std::optional(Clock::now() + *limit) : std::nullopt);
}

void Snmp::stopEvents() { m_impl->stopEvents(); }

std::string Snmp::error_msg(std::int64_t code) {
    static constexpr const char* statuses[] = {
        "No error", // RFC 3416, by number
        "The answer would be too big",
        "No such name",
        "Bad value",
        "Read only",
        "General error",
        "No access",
        "Wrong type",
        "Wrong length",
        "Wrong encoding",
        "Wrong value",
        "No creation",
        "Inconsistent value",
        "Resource unavailable",
        "Commit failed",
        "Undo failed",
        "Authorization error",
        "Not writable",
        "Inconsistent name",
    };
    if (code >= 0 && code < static_cast<std::int64_t>(std::size(statuses))) return statuses[code];
    switch (code) {
    case snmp::Failed: return "SNMP request could not be sent";
    case snmp::Timeout: return "SNMP request timed out";
    case snmp::NoTarget: return "Invalid SNMP target";
    }
    return (code < 0 ? "SNMP failure " : "Error status ") + std::to_string(code);
}
