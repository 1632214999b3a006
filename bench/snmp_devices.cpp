// Simulates thousands of SNMP devices, one at each address of 127.0.0.0/8. Their port is printed first. Every object is
// a Counter32 that grows by 10,000 per second, and every SET is accepted. With SNMPv3, only GETs are supported, and all
// values are 1. Ends with the process that has started it.
//
//   snmp_devices [port=0] [threads=1] [loss=0] [delay=0] [silent=0]
//
// loss: permille of requests that are ignored; delay: milliseconds; silent: permille of the devices, always the same
// ones.
#include "snmp_devices.h"
#include "snmp/ber.h"
#include "snmp/values.h"
#include "snmp_v3_devices.h"
#include <algorithm>
#include <array>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <iostream>
#include <map>
#include <netinet/in.h>
#include <poll.h>
#include <random>
#include <string>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <thread>
#include <vector>

using Clock = std::chrono::steady_clock;
using snmp::ber::take;

namespace {

// main() accepts only the names listed here, and the lookups elsewhere use the same names, so they
// add no entries while the threads run.
std::map<std::string, int> options{{"port", 0}, {"threads", 1}, {"loss", 0}, {"delay", 0}, {"silent", 0}};

// Answers a request that is not SNMPv3, or returns an empty string if it cannot be parsed. The
// writer fills its buffer from the end to the beginning, so everything is written in reverse: the
// last binding first, each value before its name, and each header after its content.
std::string answerTo(std::string_view request, Clock::time_point now) {
    // Set by the first request and shared by all threads, so that the counters of all devices
    // start together at 0.
    static const auto start = now;
    const auto message = take(request, 0x30);
    if (!message) return {};
    std::string_view rest = *message;
    const auto version = take(rest), community = take(rest), pdu = take(rest);
    if (!version || !community || !pdu) return {};
    std::string_view fields = pdu->content;
    const auto id = take(fields), status = take(fields), index = take(fields);
    auto list = take(fields, 0x30);
    if (!id || !status || !index || !list) return {};

    // Kept between calls to reuse its memory. It must be cleared first, because the old views
    // point into an earlier request.
    thread_local std::vector<std::string_view> bindings;
    for (bindings.clear(); !list->empty();) {
        const auto binding = take(*list, 0x30);
        if (!binding) return {};
        bindings.push_back(*binding);
    }
    snmp::ber::Writer writer;
    const char* const end = writer.begin();
    // One step per 100 microseconds: 2 seconds after the first request the value is 20,000. It
    // wraps around at 32 bits after almost five days, as a Counter32 does.
    const auto counter = static_cast<std::uint32_t>((now - start) / std::chrono::microseconds(100));
    for (auto binding = bindings.rbegin(); binding != bindings.rend(); ++binding) {
        const char* const bindingEnd = writer.begin();
        std::string_view value = *binding;
        // Taking the name leaves only the encoded value in value. The length of the rest then
        // tells below where the name ends, so that it can be copied with its header.
        const auto name = take(value);
        if (!name) return {};
        if (pdu->tag == Pdu::Set) {
            writer.put(value);
        } else if (pdu->tag == Pdu::GetNext) {
            // A walk therefore ends with its first answer.
            writer.element(static_cast<int>(SnmpSyntax::EndOfMibView), {});
        } else {
            writer.number(static_cast<int>(SnmpSyntax::Counter32), counter);
        }
        writer.put(binding->substr(0, binding->size() - value.size()));
        writer.close(0x30, bindingEnd);
    }
    writer.close(0x30, end);
    // The length is given explicitly because the text contains zero bytes, the first of which
    // would otherwise end it.
    writer.put(std::string_view("\x02\x01\x00\x02\x01\x00", 6)); // no error
    writer.element(id->tag, id->content);
    writer.close(Pdu::Response, end);
    const char* const head = message->data();
    // Version and community are copied in one piece, still encoded: from the start of the
    // message's content to the end of the community.
    writer.put({head, static_cast<std::size_t>(community->content.data() + community->content.size() - head)});
    writer.close(0x30, end);
    return std::string(writer.message());
}

struct Answer {
    Clock::time_point due;
    sockaddr_in client;
    in_addr device; // the address that received the request also sends the answer
    std::string message;
};

// One socket with its own buffer, random numbers, SNMPv3 state and queue of delayed answers. Each
// object is run by a single thread, so none of these need a lock.
class Devices {
public:
    explicit Devices(std::uint16_t port) {
        // The receive buffer is to hold 16 MiB, so that bursts of requests are not dropped.
        // SO_RCVBUF is capped by a system limit; SO_RCVBUFFORCE exceeds it but needs a privilege.
        // Without that, the capped size remains, as the results are not checked.
        const int yes = 1, buffer = 16 << 20;
        setsockopt(m_socket, SOL_SOCKET, SO_REUSEPORT, &yes, sizeof yes); // the threads share the port
        setsockopt(m_socket, SOL_SOCKET, SO_BINDTODEVICE, "lo", 3);
        setsockopt(m_socket, SOL_SOCKET, SO_RCVBUF, &buffer, sizeof buffer);
        setsockopt(m_socket, SOL_SOCKET, SO_RCVBUFFORCE, &buffer, sizeof buffer);
        // The socket is bound to no particular address and so receives for all devices. This
        // option makes the system tell which address each request was sent to.
        setsockopt(m_socket, IPPROTO_IP, IP_PKTINFO, &yes, sizeof yes);
        sockaddr_in own{.sin_family = AF_INET, .sin_port = htons(port)};
        if (bind(m_socket, reinterpret_cast<sockaddr*>(&own), sizeof own) != 0)
            throw std::runtime_error("port is taken");
    }
    std::uint16_t port() const {
        sockaddr_in own{};
        socklen_t length = sizeof own;
        getsockname(m_socket, reinterpret_cast<sockaddr*>(&own), &length);
        return ntohs(own.sin_port);
    }

    // Does not return. Each round sends the answers that are due, then sleeps until a request
    // arrives or the next answer is due.
    void run() {
        std::deque<Answer> answers; // in the order they are due
        while (true) {
            // Checking the front is enough: the delay is the same for all answers, so they are
            // queued in the order they are due.
            for (; !answers.empty() && answers.front().due <= Clock::now(); answers.pop_front()) send(answers.front());
            pollfd wait{m_socket, POLLIN, 0};
            // Without queued answers, -1 waits for a request without limit. Otherwise 1 is added
            // because the division rounds down: 2.4 ms become 3, and 0.4 ms become 1 instead of a
            // poll that returns at once.
            const auto rest =
                answers.empty() ? -1 : 1 + (answers.front().due - Clock::now()) / std::chrono::milliseconds(1);
            if (poll(&wait, 1, static_cast<int>(rest)) > 0) receive(answers);
        }
    }

private:
    // The second member only gives the bytes the alignment that a cmsghdr needs.
    union Control {
        char bytes[CMSG_SPACE(sizeof(in_pktinfo))];
        cmsghdr aligned;
    };

    // Reads until the socket has no more requests, which recvmsg reports as an error because of
    // MSG_DONTWAIT. Delayed answers are queued; others are sent right away.
    void receive(std::deque<Answer>& answers) {
        while (true) {
            Answer answer;
            Control control;
            iovec data{m_buffer.data(), m_buffer.size()};
            msghdr header{&answer.client, sizeof answer.client, &data, 1, &control, sizeof control, 0};
            const ssize_t size = recvmsg(m_socket, &header, MSG_DONTWAIT);
            if (size < 0) return;
            in_pktinfo info{};
            if (const cmsghdr* part = CMSG_FIRSTHDR(&header)) std::memcpy(&info, CMSG_DATA(part), sizeof info);
            answer.device = info.ipi_addr;
            // The loss is drawn from 0 to 999, so loss=50 drops the draws 0 to 49. Requests to
            // silent devices use up no random number.
            if (SimulatedDevices::isSilent(answer.device.s_addr, options["silent"]) ||
                static_cast<int>(m_random() % 1000) < options["loss"])
                continue;
            const auto now = Clock::now();
            const std::string_view message(m_buffer.data(), static_cast<std::size_t>(size));
            // Messages of other versions come back empty from here and are then tried as SNMPv1 or
            // v2c. If both give nothing, the request stays unanswered.
            answer.message = m_v3.answerTo(message, answer.device.s_addr);
            if (answer.message.empty()) answer.message = answerTo(message, now);
            answer.due = now + std::chrono::milliseconds(options["delay"]);
            if (answer.message.empty()) continue;
            if (options["delay"])
                answers.push_back(std::move(answer));
            else
                send(answer);
        }
    }

    // The control message sets the source address. Without it the system would choose one, and the
    // client could not match the answer to the device it asked.
    void send(Answer& answer) const {
        Control control{};
        iovec data{answer.message.data(), answer.message.size()};
        msghdr header{&answer.client, sizeof answer.client, &data, 1, &control, sizeof control, 0};
        cmsghdr* part = CMSG_FIRSTHDR(&header);
        part->cmsg_level = IPPROTO_IP;
        part->cmsg_type = IP_PKTINFO;
        part->cmsg_len = CMSG_LEN(sizeof(in_pktinfo));
        const in_pktinfo info{.ipi_spec_dst = answer.device};
        std::memcpy(CMSG_DATA(part), &info, sizeof info);
        sendmsg(m_socket, &header, 0);
    }

    const int m_socket = socket(AF_INET, SOCK_DGRAM, 0);
    // Larger than any UDP datagram over IPv4, so no request is cut off.
    std::array<char, 65536> m_buffer;
    // The fixed seed makes each run draw the same sequence.
    std::minstd_rand m_random{1};
    V3Devices m_v3;
};

} // namespace

int main(int argc, char** argv) {
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    for (int i = 1; i < argc; ++i) {
        const std::string argument = argv[i];
        const auto equals = argument.find('=');
        const auto option = options.find(argument.substr(0, equals));
        // An argument without an equals sign can still be a known name, such as "port" alone,
        // hence the second condition.
        if (option == options.end() || equals == argument.npos) {
            std::cerr << "usage: snmp_devices [port=0] [threads=1] [loss=0] [delay=0] [silent=0]\n";
            return 2;
        }
        option->second = std::atoi(argument.c_str() + equals + 1);
    }
    std::deque<Devices> sockets;
    // The first socket settles the port, which the system chooses if the option is 0. The others
    // then join it.
    sockets.emplace_back(options["port"]);
    while (sockets.size() < static_cast<std::size_t>(options["threads"])) sockets.emplace_back(sockets.front().port());
    // The parent waits for this line, so it must be flushed. All sockets are bound by now:
    // requests that arrive before the threads run wait in the socket buffers.
    std::cout << sockets.front().port() << std::endl;
    std::vector<std::jthread> threads;
    for (Devices& devices : sockets) threads.emplace_back([&devices] { devices.run(); });
}
