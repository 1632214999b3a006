/*
 * Simulates an SNMP agent on a loopback UDP socket. Its thread polls the socket and an eventfd,
 * decodes each request, answers it from a map of objects, and queues the answer by the time when
 * it is due. Tests change the objects and callbacks under mutexes, and the simulated faults
 * through atomics, while the thread runs. Only that thread touches the queue and the request
 * counter, so these need no lock.
 */
#include "snmp/testing/agent.h"
#include "snmp/codec.h"
#include <cstring>
#include <netdb.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

struct SnmpAgent::Answer {
    sockaddr_in6 to; // or a sockaddr_in
    socklen_t length;
    std::string message;
};

void SnmpAgent::SetHandler::operator=(std::function<int(const Pdu&)> function) {
    const std::lock_guard lock(m_mutex);
    m_function = std::move(function);
}

// The function runs with the mutex held, so replacing it waits for a running call to end. It must
// therefore not assign onSet itself. Without a function, the status is 0 and each SET is accepted.
int SnmpAgent::SetHandler::operator()(const Pdu& pdu) const {
    const std::lock_guard lock(m_mutex);
    return m_function ? m_function(pdu) : 0;
}

SnmpAgent::SnmpAgent(const char* address)
    : m_socket(socket(std::strchr(address, ':') ? AF_INET6 : AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0)),
      m_stop(eventfd(0, EFD_CLOEXEC)) {
    const addrinfo hints{.ai_flags = AI_NUMERICHOST | AI_PASSIVE, .ai_socktype = SOCK_DGRAM};
    addrinfo* own = nullptr;
    // 4 MiB, so that bursts of requests can wait while the thread is busy; the system may grant
    // less.
    const int buffer = 4 << 20;
    setsockopt(m_socket, SOL_SOCKET, SO_RCVBUF, &buffer, sizeof buffer);
    setsockopt(m_socket, SOL_SOCKET, SO_BINDTODEVICE, "lo", 3); // out of others' reach
    sockaddr_in6 bound{};
    socklen_t length = sizeof bound;
    // Port "0" lets the system choose a free port, which getsockname then reads back.
    const bool usable = getaddrinfo(address, "0", &hints, &own) == 0 &&
                        bind(m_socket, own->ai_addr, own->ai_addrlen) == 0 &&
                        getsockname(m_socket, reinterpret_cast<sockaddr*>(&bound), &length) == 0;
    freeaddrinfo(own);
    if (!usable) throw std::runtime_error("no port for an SNMP agent");
    m_port = ntohs(bound.sin6_port); // has the same position in an IPv4 address
    // Started last, because run() uses the socket and the other members at once.
    m_thread = std::thread([this] { run(); });
}

SnmpAgent::~SnmpAgent() {
    // Wakes the thread even from a poll without a time limit. The descriptors are closed only
    // after the join, since the thread uses them until then.
    eventfd_write(m_stop, 1);
    m_thread.join();
    close(m_socket);
    close(m_stop);
}

void SnmpAgent::put(Vb object) {
    const std::lock_guard lock(m_mutex);
    m_objects.insert_or_assign(object.get_oid(), object);
}

Vb SnmpAgent::at(const Oid& oid) const {
    const std::lock_guard lock(m_mutex);
    const auto found = m_objects.find(oid);
    return found == m_objects.end() ? Vb(oid) : found->second;
}

void SnmpAgent::beforeReads(std::function<void()> function) {
    const std::lock_guard lock(m_mutex);
    m_beforeReads = std::move(function);
}

std::vector<Pdu> SnmpAgent::requests() const {
    const std::lock_guard lock(m_mutex);
    return m_requests;
}

void SnmpAgent::run() {
    pollfd wait[] = {{m_socket, POLLIN, 0}, {m_stop, POLLIN, 0}};
    while (!wait[1].revents) {
        // The queue is sorted by due time, so the loop can stop at the first answer that is not
        // due yet.
        for (auto next = m_answers.begin(); next != m_answers.end() && next->first <= Clock::now();
             next = m_answers.erase(next)) {
            const auto& [to, length, message] = next->second;
            sendto(m_socket, message.data(), message.size(), 0, reinterpret_cast<const sockaddr*>(&to), length);
        }
        // Rounded up: with 0.4 ms left, rounding down would give 0 and make the loop spin until
        // the answer is due. An empty queue waits without a limit, and a time that has already
        // passed becomes 0.
        const auto rest = m_answers.empty()
                              ? std::chrono::milliseconds(-1)
                              : std::chrono::ceil<std::chrono::milliseconds>(m_answers.begin()->first - Clock::now());
        poll(wait, std::size(wait), static_cast<int>(m_answers.empty() ? -1 : std::max<long>(0, rest.count())));
        if (wait[0].revents) receive();
    }
}

void SnmpAgent::receive() {
    char buffer[snmp::maxReceived];
    Answer answer{};
    answer.length = sizeof answer.to;
    const ssize_t size =
        recvfrom(m_socket, buffer, sizeof buffer, 0, reinterpret_cast<sockaddr*>(&answer.to), &answer.length);
    // A failed recvfrom returns -1, which must not be converted to a huge length.
    const std::string_view message(buffer, std::max<ssize_t>(0, size));
    const auto envelope = snmp::readEnvelope(message);
    Pdu pdu;
    if (!envelope || !snmp::decode(message, pdu)) return;
    const std::size_t number = ++m_received;
    // Selects a request whenever the running total of the share reaches a new whole number. With
    // 250, request 4 is chosen, because 4 * 250 / 1000 is 1 and 3 * 250 / 1000 is 0; then 8, 12
    // and so on. 0 selects none, 1000 each one.
    const auto chosen = [number](std::size_t permille) {
        return number * permille / 1000 != (number - 1) * permille / 1000;
    };
    // answer() turns the PDU into the response, but the log and the fallback below need the
    // original.
    const Pdu request = pdu;
    const auto note = [&] { // when its answer is certain: a test that sees it may change the objects
        const std::lock_guard lock(m_mutex);
        m_requests.push_back(request);
    };
    if (m_silent || chosen(m_lost)) return note();

    this->answer(pdu, envelope->version);
    answer.message = snmp::encode(*envelope, Pdu::Response, pdu);
    if (answer.message.empty()) { // longer than a message can be
        pdu = request;
        // Status 1 is tooBig in SNMP. The request's own bindings go back instead of the values.
        pdu.set_error(1, 0);
        answer.message = snmp::encode(*envelope, Pdu::Response, pdu);
    }
    note();
    const auto due = Clock::now() + m_delay.load();
    // The copy must be queued before the original is moved from. The multimap keeps both under the
    // same time.
    if (chosen(m_repeated)) m_answers.emplace(due, answer);
    m_answers.emplace(due, std::move(answer));
}

void SnmpAgent::answer(Pdu& pdu, int version) {
    const bool v1 = version == 0;
    if (pdu.get_type() == Pdu::Set) {
        // The function decides before anything is stored, so a refused SET changes no object. The
        // error index is 1 whichever binding was the reason. put() locks m_mutex itself, so it
        // must not be held here.
        const int status = onSet(pdu);
        pdu.set_error(status, status ? 1 : 0);
        if (status) return;
        for (const Vb& vb : pdu) put(vb);
        return;
    }
    const Pdu request = pdu;
    pdu.clear();
    std::unique_lock lock(m_mutex);
    // Called through a copy and without the lock, because the function is expected to call put(),
    // which locks the same mutex.
    if (const auto update = m_beforeReads) {
        lock.unlock();
        update();
        lock.lock();
    }
    for (const Vb& asked : request) {
        const bool next = request.get_type() == Pdu::GetNext;
        // upper_bound finds the first object after the requested one, as GETNEXT needs, even if
        // the requested one doesn't exist. Other requests need an exact match.
        const auto found = next ? m_objects.upper_bound(asked.get_oid()) : m_objects.find(asked.get_oid());
        Vb vb = asked;
        if (found != m_objects.end())
            vb = found->second;
        else if (v1) {
            // SNMPv1 fails as a whole: the request's bindings return unchanged with the position
            // of the missing one, counted from 1. If two were found before it, the index is 3.
            const int index = pdu.get_vb_count() + 1;
            pdu = request;
            return pdu.set_error(2, index); // noSuchName
        } else
            vb.set_value(next ? SnmpSyntax::EndOfMibView : SnmpSyntax::NoSuchObject, {});
        pdu += std::move(vb);
    }
}
