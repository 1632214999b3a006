#include "data_store/store/data_processor.h"
#include "data_store/settings.h"
#include "data_store/store/report_store.h"
#include "pm_common/loaded.h"
#include "zarvo_sdk/server_paths.h"

namespace {

OnePerInstallation<CDataProcessorInterface>& processor() {
    static auto& one = *new OnePerInstallation<CDataProcessorInterface>;
    return one;
}

void loadSettings() {
    std::string path;
    if (ns_zarvosdk_wrap::GrxGetServerPath(path, "", "rtsp/QZWPMS") != 1)
        LogProcess::Warn("Failed to load the Config file for Data Access Lib");
    path += "etc/oss_cfg/pms/qzw/revadi/conf/pm_data_store.cfg";
    if (!CResourceFileManager::getInstance()->addResourceFile(path))
        LogProcess::Warn("CDataProcessorInterface::CDataProcessorInterface,,Load error PMS Data Access configuration "
                         "file failed.Path : " +
                         path);
}

} // namespace

struct CDataProcessorInterface::Stores {
    CDataReportQueue aggregated{true};
    CDataReportPool writers{aggregated, setting("AGG_COLL_DB_THREAD_COUNT")};
    CDataReportPool normalWriters{CDataReportQueue::getInstance(), setting("SNMP_COLL_DB_THREAD_COUNT")};
};

CDataProcessorInterface& CDataProcessorInterface::getInstance(int storeType) {
    return processor().get([&] { return std::make_unique<CDataProcessorInterface>(storeType != 0 ? Files : mode()); });
}

CDataProcessorInterface::Mode CDataProcessorInterface::mode() {
    const CDataProcessorInterface* made = processor().made();
    return made ? made->m_mode : Mode(setting("DATA_SAVE_STYLE"));
}

CDataProcessorInterface::CDataProcessorInterface(Mode mode) : m_mode(mode) {
    loadSettings();
    m_stores = std::make_unique<Stores>();
}

CDataProcessorInterface::~CDataProcessorInterface() = default;

u32 CDataProcessorInterface::insertPMSAggData(ReportPtr& record) {
    if (!record) return rc::MissingRecord;
    return m_stores->aggregated.addReportToQueue(record) ? rc::Ok : rc::ProcessStopping;
}

void CDataProcessorInterface::finish() {
    m_stores->writers.finish();
    m_stores->normalWriters.finish();
}
