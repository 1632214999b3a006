#pragma once

#include "snmp_collector/polling/CDataCollectionHandler.h"
#include "snmp_collector/polling/CSnmpMsgSchedule.h"
#include "snmp_collector/reports/CDevIPLinkUsageRateProcessor.h"

#include <optional>

// The request workers.
class CSnmpProcessor : public LF_ThreadPool {
public:
    explicit CSnmpProcessor(std::unique_ptr<CSnmpMsgSchedule>, std::unique_ptr<CDataCollectionHandler> = {});
    ~CSnmpProcessor() override;

    CSnmpMsgSchedule& schedule() { return *m_pMsgSchedule; }

private:
    int svc() override;
    void msgProcessSnmpObject(CPPSnmp&, std::vector<StReqToSend>&);
    CDevIPLinkUsageRateProcessor& linkUsage(); // started on first use

    // Rounds in progress still need the handler when the schedule is destroyed.
    const std::unique_ptr<CDataCollectionHandler> m_pDataCollectionHandler;
    const std::unique_ptr<CSnmpMsgSchedule> m_pMsgSchedule;
    std::once_flag m_linkUsageStarted;
    std::optional<CDevIPLinkUsageRateProcessor> m_pLinkUsageProcessor;
};
