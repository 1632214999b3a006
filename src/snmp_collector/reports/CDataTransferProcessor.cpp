#include "snmp_collector/reports/CDataTransferProcessor.h"

#include "collect_core/store_records.h"
#include "loggers/pms_logger.h"

using namespace std::chrono_literals;

void CDataTransferProcessor::finish() {
    m_bRunning = false;
    m_pDataQueue.wake();
    wait();
    ReportList late; // the thread may have ended with the process's event loop
    m_pDataQueue.takeAll(late);
    transferData(late);
}

int CDataTransferProcessor::svc() {
    ReportList records; // records that the store didn't accept are sent with the next ones
    while (m_bRunning && !ZarvoIsExit()) {
        become_leader();
        m_pDataQueue.waitForRecords(2s, m_bRunning);
        m_pDataQueue.takeAll(records);
        elect_new_leader();
        transferData(records);
    }
    CPMSLogger::writeLog({EnLogLevel::Warn}, "Ending snmp message process");
    return 0;
}

void CDataTransferProcessor::transferData(ReportList& records) {
    if (records.empty()) return;
    CPMSLogger::writeLog({EnLogLevel::Info}, "The size of Data List is %zu", records.size());
    try {
        if (processPMData(&records, nullptr) != 0)
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "CDataTransferProcessor::transferData,Failed to insert the Data in the data base");
    } catch (const std::exception& e) { // the thread continues, and the remaining records are sent with the next ones
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Catch One exception in CDataTransferProcessor::svc: %s", e.what());
    }
}
