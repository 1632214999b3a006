#pragma once

#include "pm_common/threads.h"
#include "snmp_collector/reports/CDataCollectionQueue.h"

// Hands the records of the data queue to the data store, all that have come at a time.
class CDataTransferProcessor : public LF_ThreadPool {
public:
    explicit CDataTransferProcessor(CDataCollectionQueue& queue) : m_pDataQueue(queue) {}
    ~CDataTransferProcessor() override { finish(); }
    void finish(); // hands over what is left
    int svc() override;

private:
    void transferData(ReportList&); // what is not accepted stays in the list

    CDataCollectionQueue& m_pDataQueue;
    std::atomic<bool> m_bRunning = true;
};
