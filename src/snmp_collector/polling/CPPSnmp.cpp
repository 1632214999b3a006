#include "snmp_collector/polling/CPPSnmp.h"

#include "common/result_codes.h"
#include "loggers/pms_logger.h"
#include "pm_common/failure.h"
#include "pm_common/threads.h"
#include "zarvo_cipher/zarvo_cipher.h"

using namespace std::chrono_literals;

// ---- event thread

CSnmpCallbackProcessor::~CSnmpCallbackProcessor() {
    m_bRunning = false;
    m_session.stopEvents();
    m_thread.join();
}

void CSnmpCallbackProcessor::svc() {
    LogProcess::Debug("Starting CSnmpCallbackProcessor process");
    const std::stop_callback onExit(ZarvoExitToken(), [this] { m_session.stopEvents(); });
    while (m_bRunning && !ZarvoIsExit()) {
        try {
            m_session.SNMPProcessEvents(1min); // both flags end it earlier
        } catch (const std::exception& e) {    // thrown by one callback; the others are still called
            LogProcess::Error(rc::Failed, std::string("exception in an SNMP callback: ") + e.what());
        }
    }
    LogProcess::Debug("Ending CSnmpCallbackProcessor process");
}

// ---- session

namespace {

std::string poolName() { return std::to_string(ZarvoGetProcId()); }

u32 decryptCommunity(SnmpTarget& target, const std::string& context) {
    if (target.get_readcommunity().empty()) {
        LogProcess::Warn("octGetCommunity.get_printable is null");
        return rc::MissingRecord;
    }
    std::string plain;
    if (const int code = CPMSCommonFunctions::decryptPassword(target.get_readcommunity(), plain))
        return failure(code, "GetCommunity decrypt failed.");
    const AutoPassword community(std::move(plain));
    target.set_readcommunity(context.empty() ? community.text()
                                             : AutoPassword(community.text() + '@' + context).text());
    return rc::Ok;
}

// Calls `send` with the target for querying the device.
template <class Send> int withCommunity(const SnmpTarget& stored, const std::string& context, const Send& send) {
    if (stored.get_version() == version3) return send(stored);
    SnmpTarget target = stored; // overwrites its communities on destruction
    if (decryptCommunity(target, context) == rc::Ok) return send(target);
    LogProcess::Warn("Community Decrypt failed");
    return snmp::Failed;
}

int noSession() {
    LogProcess::Warn("Snmp object is NULL");
    return snmp::Failed;
}

} // namespace

CPPSnmp::CPPSnmp(int& status) {
    status = snmp::Failed;
    auto& ports = *CPortPoolMgr::instance();
    if (ports.openOnAvailablePort(poolName(), [&](std::uint16_t port) {
            m_pSnmp = std::make_unique<CSnmp>(status, port);
            if (status == snmp::Ok) {
                m_usPort.number = port;
                return true;
            }
            LogProcess::Info("SnmpSession::SNMP++ Session Init Fail!");
            m_pSnmp.reset();
            ports.releasePort(poolName(), port);
            return false;
        }))
        return;
    LogProcess::Warn("Failed to get port");
}

CPPSnmp::LocalPort::~LocalPort() { CPortPoolMgr::instance()->releasePort(poolName(), number); }

int CPPSnmp::get(Pdu& pdu, const SnmpTarget& stored, const std::string& context) {
    if (!m_pSnmp) return noSession();
    return withCommunity(stored, context, [&](const SnmpTarget& target) { return m_pSnmp->get(pdu, target); });
}

int CPPSnmp::get(const Pdu& pdu, const SnmpTarget& stored, Snmp::Callback done, const std::string& context) {
    if (!m_pSnmp) return noSession();
    return withCommunity(stored, context,
                         [&](const SnmpTarget& target) { return m_pSnmp->get(pdu, target, std::move(done)); });
}

EventListHolder* CPPSnmp::get_eventListHolder() const {
    if (!m_pSnmp) noSession();
    return m_pSnmp.get();
}

// ---- SNMPv3

CV3MP& CV3MP::getInstance() {
    static CV3MP one;
    return one;
}

CV3MP::CV3MP() : m_v3MP("pm_snmp_collector", 0, m_status) {
    if (m_status == SNMPv3_MP_OK) m_pUsm = m_v3MP.get_usm();
}
