/*
 * Feeds made-up times to one SilentNeighbours object and checks how long a request may still wait
 * for a neighbour that left earlier ones unanswered.
 */
#include "zarvo_taskmgr/silent_neighbours.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

TEST(SilentNeighbours, CauseOnlyShortDelays) {
    SilentNeighbours neighbours;
    const auto start = SilentNeighbours::Clock::now();
    const auto patience = [&](auto now) { return neighbours.patience("one", 60s, start + now); };
    const auto unanswered = [&](auto from, auto until) {
        neighbours.leftUnanswered("one", start + from, start + until);
    };

    EXPECT_EQ(patience(0s), 60s);
    neighbours.answered("one", start + 10s);
    unanswered(0s, 60s);
    EXPECT_EQ(patience(60s), 60s) << "another request was answered in the meantime";

    unanswered(60s, 120s);
    // Sent at 61 s, before the first silence ended at 120 s, so it doesn't count as a second
    // failure and 2 s remain allowed.
    unanswered(61s, 121s); // sent before the silence was noticed
    EXPECT_EQ(patience(121s), 2s) << "perhaps only that request failed";
    EXPECT_EQ(neighbours.patience("another", 60s, start + 121s), 60s);
    unanswered(121s, 123s);
    EXPECT_EQ(patience(124s), 0s);
    // 10 s after the last failure at 123 s, a short attempt is allowed again.
    EXPECT_EQ(patience(133s), 2s);

    unanswered(600s, 648s);
    EXPECT_EQ(patience(827s), 0s);
    // This is 180 s after the failure at 648 s; one second earlier the result is still 0.
    EXPECT_EQ(patience(828s), 60s) << "the time-out grows, because the neighbour may just be slow";
    neighbours.answered("one", start + 830s);
    EXPECT_EQ(patience(830s), 60s);
}
