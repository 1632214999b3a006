/*
 * Opens SNMP sessions on ports of a pool named after the process ID, trying ports until a session
 * starts; the port goes back to the pool when its session is destroyed.
 */
#include "device_info/polling/poll_snmp.h"

#include "pm_common/threads.h"
#include "tracelog/tracelog.h"

namespace {

std::string poolName() { return std::to_string(ZarvoGetProcId()); }

} // namespace

CPollPort::~CPollPort() { CPortPoolMgr::instance()->releasePort(poolName(), m_usLocalPort); }

std::unique_ptr<CPollSnmp> CPollSnmp::open() {
    std::unique_ptr<CPollSnmp> session;
    int status = snmp::Failed;
    if (CPortPoolMgr::instance()->openOnAvailablePort(poolName(), [&](u16 port) {
            session.reset(); // releases its port
            session = std::make_unique<CPollSnmp>(status, port);
            return status == snmp::Ok;
        }))
        return session;
    // A session that is left here means that a port was found, but the last attempt to open it
    // failed.
    LogProcess::Warn(session ? "Error in getting Snmp Engine or Target, SNMP++ Session Create Fail"
                             : "Failed to get port");
    return nullptr;
}
