#pragma once

#include "zarvo_sdk/export.h"

#include <chrono>
#include <mutex>
#include <string>
#include <unordered_map>

// Processes that didn't answer a request. So that they don't delay all callers, they get requests only occasionally,
// with a short time-out that grows while they stay silent.
class ZARVO_API SilentNeighbours {
public:
    using Clock = std::chrono::steady_clock;

    // Calls `ask` with the time-out to use, or not at all. `ask` returns whether there was an answer.
    template <class Ask> bool ask(const std::string& neighbour, std::chrono::seconds usual, const Ask& ask) {
        const auto askedAt = Clock::now();
        const std::chrono::seconds time = patience(neighbour, usual, askedAt);
        if (time == time.zero()) return false;
        const bool isAnswered = ask(time);
        if (isAnswered)
            answered(neighbour);
        else if (2 * (Clock::now() - askedAt) >= time) // a refusal comes at once; some time-outs end slightly early
            leftUnanswered(neighbour, askedAt);
        return isAnswered;
    }

    // The time-out to use for a request. Zero: don't send it.
    std::chrono::seconds patience(const std::string& neighbour, std::chrono::seconds usual,
                                  Clock::time_point now = Clock::now()) const;
    void answered(const std::string& neighbour, Clock::time_point now = Clock::now());
    // Ignored if the neighbour has answered another request since then.
    void leftUnanswered(const std::string& neighbour, Clock::time_point askedAt, Clock::time_point now = Clock::now());

private:
    struct State {
        Clock::time_point lastAnswer = Clock::time_point::min();
        Clock::time_point silentSince = Clock::time_point::max();
        Clock::time_point nextQuestion;
    };
    mutable std::mutex m_lock;
    std::unordered_map<std::string, State> m_states;
};
