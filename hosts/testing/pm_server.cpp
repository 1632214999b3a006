#include "pm_server.h"

PmServer::PmServer(CProcID collector, CProcID self)
    : m_collector(collector),
      m_self(self),
      m_bus(self, [this](ZarvoCmdMSG request) {
          const std::lock_guard lock(m_lock);
          m_requests.push_back(std::move(request));
          m_arrived.notify_all();
      }) {}

ZarvoCmdMSG PmServer::command_(u32 code, std::string body) const {
    ZarvoCmdMSG message(code, m_collector, std::move(body));
    message.header.srcProcId = m_self.procId;
    message.header.srcProcHandle = m_self.procHandle;
    return message;
}

ZarvoCmdMSG PmServer::nextRequest(std::chrono::seconds patience) {
    std::unique_lock lock(m_lock);
    if (!m_arrived.wait_for(lock, patience, [this] { return !m_requests.empty(); })) {
        ADD_FAILURE() << "no request has arrived";
        return {};
    }
    ZarvoCmdMSG request = std::move(m_requests.front());
    m_requests.pop_front();
    return request;
}
