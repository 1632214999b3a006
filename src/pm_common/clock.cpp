/*
 * Hands out the process's clock through an atomic pointer, which doesn't own a replacement: that
 * must outlive its use.
 */
#include "pm_common/clock.h"

#include <atomic>

namespace {
const CollectClock s_real;
std::atomic<const CollectClock*> s_current = &s_real;
} // namespace

const CollectClock& CollectClock::instance() { return *s_current.load(std::memory_order_acquire); }
void CollectClock::replace(const CollectClock* other) {
    s_current.store(other ? other : &s_real, std::memory_order_release);
}
