#pragma once

#include "zarvo_sdk/export.h"

#include <chrono>
#include <mutex>
#include <string>
#include <unordered_map>

// Neighbours that left a question unanswered, so that they don't hold up everybody who has a question: they are asked
// now and then only, and waited for a short time, which grows with their silence.
class ZARVO_API SilentNeighbours {
public:
    using Clock = std::chrono::steady_clock;

    // Calls `ask` with the time that an answer is worth waiting for, or not at all. It tells whether there was one.
    template <class Ask> bool ask(const std::string& neighbour, std::chrono::seconds usual, const Ask& ask) {
        const auto askedAt = Clock::now();
        const std::chrono::seconds time = patience(neighbour, usual, askedAt);
        if (time == time.zero()) return false;
        const bool isAnswered = ask(time);
        if (isAnswered)
            answered(neighbour);
        else if (Clock::now() >= askedAt + time)
            leftUnanswered(neighbour, askedAt);
        return isAnswered;
    }

    // How long the answer to a question is worth waiting for. Zero: it isn't worth asking.
    std::chrono::seconds patience(const std::string& neighbour, std::chrono::seconds usual,
                                  Clock::time_point now = Clock::now()) const;
    void answered(const std::string& neighbour, Clock::time_point now = Clock::now());
    // Says nothing of a neighbour that has answered somebody else since.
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
