#include "collect_core/collections/abnormal_collections.h"

#include "loggers/pms_logger.h"

AbnormalCollections::~AbnormalCollections() {
    if (m_collections.empty()) return;
    if (const u32 code = CPMSCommonFunctions::InsertAbnomalInstStatusTbl(m_collections))
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Insert PMS_ABNORMAL_INST_STATUS failed.");
}
