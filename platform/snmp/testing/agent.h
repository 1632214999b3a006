#pragma once

#include "snmp/values.h"
#include <atomic>
#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <thread>

// An SNMP agent for tests, v1 and v2c, with its own thread.
class SnmpAgent {
    class SetHandler { // can be replaced while the agent runs
    public:
        void operator=(std::function<int(const Pdu&)>);
        int operator()(const Pdu&) const;

    private:
        mutable std::mutex m_mutex;
        std::function<int(const Pdu&)> m_function;
    };

public:
    // "::1"; "0.0.0.0": simulates a device at each address of 127.0.0.0/8.
    explicit SnmpAgent(const char* address = "127.0.0.1");
    ~SnmpAgent();
    std::uint16_t port() const { return m_port; }

    void put(Vb);                            // an object that GET and GETNEXT return
    Vb at(const Oid&) const;                 // has no value if the object doesn't exist
    SetHandler onSet;                        // int(const Pdu&): a status rejects the whole SET; 0 stores all bindings
    void beforeReads(std::function<void()>); // for objects that depend on the time
    std::vector<Pdu> requests() const;       // all received requests, in order, including repeated ones

    void beSilent(bool silent) { m_silent = silent; }                      // receives requests, but doesn't answer
    void answerAfter(std::chrono::milliseconds delay) { m_delay = delay; } // a slow device
    void lose(int permille) { m_lost = permille; }       // ignores this share of the requests, evenly distributed
    void repeat(int permille) { m_repeated = permille; } // answers this share twice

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
    std::multimap<Clock::time_point, Answer> m_answers; // not sent yet; only used by the thread
    std::size_t m_received = 0;                         // only used by the thread
    std::thread m_thread;
};
