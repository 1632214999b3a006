#pragma once

#include "snmp/values.h"
#include <atomic>
#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <thread>

// An SNMP agent for tests, v1 and v2c, with a thread of its own.
class SnmpAgent {
    class SetHandler { // may change while the agent runs
    public:
        void operator=(std::function<int(const Pdu&)>);
        int operator()(const Pdu&) const;

    private:
        mutable std::mutex m_mutex;
        std::function<int(const Pdu&)> m_function;
    };

public:
    explicit SnmpAgent(const char* address = "127.0.0.1"); // "::1"; "0.0.0.0": a device at each of 127.0.0.0/8
    ~SnmpAgent();
    std::uint16_t port() const { return m_port; }

    void put(Vb);                            // an object as GET and GETNEXT see it
    Vb at(const Oid&) const;                 // without value: no such object
    SetHandler onSet;                        // int(const Pdu&): a status refuses the whole SET; 0 stores every binding
    void beforeReads(std::function<void()>); // for objects that follow a clock
    std::vector<Pdu> requests() const;       // what has arrived, in order; a repeated one again

    void beSilent(bool silent) { m_silent = silent; }                      // takes requests, answers none
    void answerAfter(std::chrono::milliseconds delay) { m_delay = delay; } // a slow device
    void lose(int permille) { m_lost = permille; }                         // forgets that many requests, spread evenly
    void repeat(int permille) { m_repeated = permille; }                   // answers that many twice

private:
    using Clock = std::chrono::steady_clock;

    void run();
    void receive();
    void answer(Pdu&, int version);

    int m_socket, m_stop;
    std::uint16_t m_port = 0;
    std::atomic<bool> m_silent = false;
    std::atomic<std::chrono::milliseconds> m_delay{};
    std::atomic<int> m_lost = 0, m_repeated = 0;

    mutable std::mutex m_mutex;
    std::map<Oid, Vb> m_objects;
    std::function<void()> m_beforeReads;
    std::vector<Pdu> m_requests;

    struct Answer;
    std::multimap<Clock::time_point, Answer> m_answers; // on their way; the thread's own
    std::size_t m_received = 0;                         // likewise
    std::thread m_thread;
};
