#include "pm_server.h"

#include "messages/commands.h"
#include "messages/qcommon.h"
#include "outside-services/stand_ins/services.h"

#include <algorithm>
#include <boost/asio/post.hpp>

PmServer::PmServer(CProcID collector, CProcID self)
    : m_collector(collector),
      m_self(self),
      m_bus(self, [this](ZarvoCmdMSG request) {
          if (request.header.cmdCode == cmd::GetRemoteDevices) return returnDevices(std::move(request));
          const std::lock_guard lock(m_lock);
          m_requests.push_back(std::move(request));
          m_arrived.notify_all();
      }) {}

PmServer::~PmServer() { m_inventory.join(); }

void PmServer::returnDevices(ZarvoCmdMSG request) {
    constexpr u8 dataManager = 2;
    if (request.header.dstTaskMgrId != dataManager) return m_bus.refuse(request);
    boost::asio::post(m_inventory, [this, request = std::move(request)] {
        qcommon::QAsnNEIDList devices;
        EXPECT_TRUE(AsnDecode(devices, request.body));
        std::unique_lock lock(m_lock);
        const auto isUnavailable = m_isUnavailable;
        lock.unlock();
        if (isUnavailable && isUnavailable({devices.begin(), devices.end()})) return m_bus.refuse(request);
        const auto services = pmServices();
        const auto service = std::ranges::find(services, request.header.cmdCode, &Service::cmdCode);
        if (auto devices = service->handler(request)) m_bus.send(request.answer(std::move(*devices), 1));
    });
}

void PmServer::refuseDevices(std::function<bool(const std::set<int>&)> isUnavailable) {
    const std::lock_guard lock(m_lock);
    m_isUnavailable = std::move(isUnavailable);
}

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
