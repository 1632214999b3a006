#include "snmp_collector/polling/CSnmpProcessor.h"

#include "loggers/pms_logger.h"
#include "snmp_collector/settings.h"

CSnmpProcessor::CSnmpProcessor(std::unique_ptr<CSnmpMsgSchedule> schedule,
                               std::unique_ptr<CDataCollectionHandler> handler)
    : m_pDataCollectionHandler(handler ? std::move(handler) : std::make_unique<CDataCollectionHandler>(*schedule)),
      m_pMsgSchedule(std::move(schedule)) {
    activate(setting("SNMP_PROCESS_THREAD_NUM"));
}

CSnmpProcessor::~CSnmpProcessor() {
    m_pMsgSchedule->stop();
    wait();
}

int CSnmpProcessor::svc() {
    std::vector<StReqToSend> requests;
    while (!m_pMsgSchedule->isStopped() && become_leader()) {
        CPPSnmp* const session = m_pMsgSchedule->GetAvailableSnmpToSendRequest(requests);
        elect_new_leader();
        if (session) msgProcessSnmpObject(*session, requests);
        requests.clear();
    }
    return 0;
}

void CSnmpProcessor::msgProcessSnmpObject(CPPSnmp& session, std::vector<StReqToSend>& requests) {
    const SnmpSendsTogether together;
    std::map<u32, int> offline; // the number of requests by device
    for (StReqToSend& request : requests) {
        StDeviceReqHolder& device = *request.pHolder;
        const EnReqType type = request.pRound->uiReqType;
        const u32 group = request.pRound->pCollectTask->pStPMCollection->get()->oCollectionIndex.ulIndiGroupID;
        try {
            if (CDevIPLinkUsageRateProcessor::isLinkUsageGroup(group)) {
                linkUsage().addMsgToQueue(std::move(request.pRound));
                request.pHolder.reset(); // nothing is sent to the device
                continue;
            }
            const u32 result = m_pDataCollectionHandler->handleDataCollectionReq(std::move(request), session);
            if (result == rc::DeviceOffline)
                ++offline[device.uiDevId];
            else if (result != rc::Ok && type == EnReqType::Ordinary)
                ++device.uiTimeouts;
        } catch (const std::exception& e) { // this round has ended; the others continue
            LogProcess::Error(rc::Failed, std::string("exception in a collection request: ") + e.what());
        }
    }
    for (const auto& [devId, count] : offline)
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "The Device with ID %u is offline, collection request not sent: Count:%d", devId, count);
}

CDevIPLinkUsageRateProcessor& CSnmpProcessor::linkUsage() {
    std::call_once(m_linkUsageStarted, [this] { m_pLinkUsageProcessor.emplace(*m_pDataCollectionHandler); });
    return *m_pLinkUsageProcessor;
}
