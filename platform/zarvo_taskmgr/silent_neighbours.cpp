/*
 * Remembers for each neighbour its last answer, the start of its silence and the time of the next
 * permitted request. patience derives the time-out from this, and answered and leftUnanswered
 * update it, all under one mutex.
 */
#include "zarvo_taskmgr/silent_neighbours.h"

#include <algorithm>

using namespace std::chrono;

constexpr seconds kShortestPatience{2}, kShortestPause{10}, kLongestPause{180};

seconds SilentNeighbours::patience(const std::string& neighbour, seconds usual, Clock::time_point now) const {
    const std::lock_guard lock(m_lock);
    const auto known = m_states.find(neighbour);
    if (known == m_states.end() || known->second.silentSince > now) return usual;
    if (now < known->second.nextQuestion) return seconds(0);
    const auto silence = duration_cast<seconds>(now - known->second.silentSince);
    // With a usual time-out of 30 s, a silence of 5 s gives 2 s, 100 s gives 10 s, and from 300 s
    // on it is 30 s again.
    return std::min(usual, std::max(kShortestPatience, silence / 10));
}

void SilentNeighbours::answered(const std::string& neighbour, Clock::time_point now) {
    const std::lock_guard lock(m_lock);
    m_states[neighbour] = {.lastAnswer = now};
}

void SilentNeighbours::leftUnanswered(const std::string& neighbour, Clock::time_point askedAt, Clock::time_point now) {
    const std::lock_guard lock(m_lock);
    State& state = m_states[neighbour];
    if (askedAt <= state.lastAnswer) return;
    if (state.silentSince > now) {
        state.silentSince = state.nextQuestion = now; // the next request shows whether only this one was the problem
    } else if (askedAt >= state.silentSince) {
        // Requests sent before the silence began don't lengthen the pause. After 60 s of silence
        // it is 30 s, after 600 s it is 180 s.
        const auto silence = duration_cast<seconds>(now - state.silentSince);
        state.nextQuestion = now + std::clamp(silence / 2, kShortestPause, kLongestPause);
    }
}
