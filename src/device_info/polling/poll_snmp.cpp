#include "device_info/polling/poll_snmp.h"

#include "pm_common/threads.h"
#include "tracelog/tracelog.h"

namespace {

std::string poolName() { return std::to_string(ZarvoGetProcId()); }

} // namespace

CPollPort::~CPollPort() { CPortPoolMgr::instance()->releasePort(poolName(), m_usLocalPort); }

std::unique_ptr<CPollSnmp> CPollSnmp::open() {
    u16 port = 0;
    if (CPortPoolMgr::instance()->getAvailablePort(poolName(), port) != 0) {
        LogProcess::Warn("Failed to get port");
        return nullptr;
    }
    int status = snmp::Failed;
    auto session = std::make_unique<CPollSnmp>(status, port);
    if (status == snmp::Ok) return session;
    LogProcess::Warn("Error in getting Snmp Engine or Target, SNMP++ Session Create Fail");
    return nullptr;
}
