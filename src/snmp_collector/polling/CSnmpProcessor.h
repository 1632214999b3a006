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
    CDevIPLinkUsageRateProcessor& linkUsage(); // starts when first needed

    // Rounds that are out still need the handler when the schedule goes.
    const std::unique_ptr<CDataCollectionHandler> m_pDataCollectionHandler;
    const std::unique_ptr<CSnmpMsgSchedule> m_pMsgSchedule;
    std::once_flag m_linkUsageStarted;
    std::optional<CDevIPLinkUsageRateProcessor> m_pLinkUsageProcessor;
};
