#include "snmp_collector/schedule/CSNMPCollectionProcessor.h"

#include "loggers/pms_logger.h"
#include "snmp_collector/devices/CDevOperation.h"
#include "snmp_collector/settings.h"

CSNMPCollectionProcessor& CSNMPCollectionProcessor::getInstance() {
    static CSNMPCollectionProcessor instance;
    return instance;
}

CSNMPCollectionProcessor::CSNMPCollectionProcessor() {
    for (int i = setting("SNMP_COLL_PROCESSOR_THREAD_COUNT"); i > 0; --i) m_threads.emplace_back([this] { svc(); });
}

CSNMPCollectionProcessor::~CSNMPCollectionProcessor() {
    m_queue.close();
    for (std::thread& thread : m_threads) thread.join();
}

void CSNMPCollectionProcessor::svc() {
    while (const auto work = m_queue.pop()) {
        try {
            (*work)();
        } catch (const std::exception& e) {
            CPMSLogger::writeLog({EnLogLevel::Warn}, "Catch Exception in CSNMPCollectionProcessor processor: %s",
                                 e.what());
        }
    }
}

void CSNMPCollectionProcessor::writeDeviceConfiguration(const ScheduledTask& task) {
    const auto resource = task->pCollectRes;
    addMsgToQueue([task, resource] {
        const CollectionPtr collection = task->pStPMCollection->get();
        if (const u32 code = CCommonFunction::handleDeviceConfiguraion(*collection, *resource, task->bActive))
            CPMSLogger::writeLog({EnLogLevel::Error, code},
                                 "updateCollectionConf, Failed. to set the Modify template on device Dev ID: %u",
                                 collection->oPMRes.uNeID);
    });
}
