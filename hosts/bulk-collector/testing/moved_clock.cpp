// Linked into the collector's program for tests, which then move its clock.
#include "moved_clock.h"

static const MovedClock clock_(std::filesystem::path(std::getenv("PM_ROOT")) / "clock");
