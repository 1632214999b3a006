/*
 * Creates the SNMPv3 message processing on first use. finalize() destroys it, which invalidates
 * pointers obtained earlier; a later getInstance() creates a new one.
 */
#include "device_info/polling/v3_mp.h"

#include <mutex>

namespace {

std::mutex g_lock;
std::unique_ptr<CV3MP2> g_instance;

} // namespace

CV3MP2::CV3MP2() : m_v3MP("pm_snmp_collector", 0, m_status) {
    if (m_status == SNMPv3_MP_OK) m_pUsm = m_v3MP.get_usm();
}

CV3MP2* CV3MP2::getInstance() {
    const std::lock_guard lock(g_lock);
    if (!g_instance) g_instance.reset(new CV3MP2);
    return g_instance.get();
}

void CV3MP2::finalize() {
    const std::lock_guard lock(g_lock);
    g_instance.reset();
}
