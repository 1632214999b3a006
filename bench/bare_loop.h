#pragma once

#include <cstdint>

// A baseline for sessions: sends GETs of `objects` interface counters and reads the answers, using only the message
// library, one socket and one thread. Up to `inFlight` requests are waiting for their answers at the same time.
void bareLoop(std::uint16_t port, int requests, int objects, int inFlight);
