#pragma once

#include "pm_common/threads.h"
#include "snmp_collector/reports/CDataCollectionQueue.h"

// Passes the records in the data queue to the data store, all at once.
class CDataTransferProcessor : public LF_ThreadPool {
public:
    explicit CDataTransferProcessor(CDataCollectionQueue& queue) : m_pDataQueue(queue) {}
    ~CDataTransferProcessor() override { finish(); }
    void finish(); // passes on what is left
    int svc() override;

private:
    void transferData(ReportList&); // records that are not accepted stay in the list

    CDataCollectionQueue& m_pDataQueue;
    std::atomic<bool> m_bRunning = true;
};
