#pragma once

#include "common/report_records.h"
#include "snmp_collector/collect_task.h"
#include "snmp_collector/reports/CDataCollectionQueue.h"
#include "snmp_collector/reports/CDataTransferProcessor.h"
#include "snmp_collector/reports/CHAAPDataCollectProcessor.h"

// All collected data passes through here. Records go to the data queue, results of tests directly to the client.
class CSnmpDataReportHandler {
public:
    enum Origin : u32 { Collected = 0, NotStarted = 1 }; // a round that failed; a round that was never started

    static CSnmpDataReportHandler& getInstance();
    CSnmpDataReportHandler();
    void finalise(); // passes on what is left; later records are not stored

    void handleCollectionReport(ReportPtr, u32 haapTargetPeriod);
    void handleMissingReport(const StCollectTask&, const StCollectRes&, refl::CDateTime collectTime, u32 code, Origin);
    void handleCollectionReportForTestTask(const StructResourceData&, const StCollectTask&, const StCollectRes&);
    void handleMissingReportForTestTask(const StCollectTask&, const StCollectRes&, u32 code);

    bool isCrowded() const { return m_queue.isCrowded(); } // request workers wait
    bool isDetailLogEnabled() const { return m_detailLog; }
    void loadDetailLogSetting();

private:
    CDataCollectionQueue m_queue;
    CDataTransferProcessor m_transfer{m_queue};
    CHAAPDataCollectProcessor m_haap{m_queue};
    std::atomic<bool> m_detailLog = true;
};
