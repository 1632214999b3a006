/*
 * Routes collected records and threshold crossings to the database or to files, through one shared
 * object. Its mode is fixed on creation and decides which of two sets of queues and writer pools
 * exists; later calls look at which one is there. Records are queued by the caller and written by
 * the pools' threads, but threshold crossings for the database are written directly. finish() has
 * to run while the static objects that the writers use still exist, so creation also arranges for
 * it at process exit.
 */
#include "data_store/store/data_processor.h"
#include "data_store/alarms/clear_instances.h"
#include "data_store/alarms/instance_status.h"
#include "data_store/config/static_info.h"
#include "data_store/settings.h"
#include "data_store/store/data_file_store.h"
#include "data_store/store/report_store.h"
#include "data_store/store/tca_file_store.h"
#include "data_store/tables/alarm_tables.h"
#include "pm_common/capabilities.h"
#include "pm_common/failure.h"
#include "pm_common/loaded.h"
#include <optional>

namespace {

OnePerInstallation<CDataProcessorInterface>& processor() {
    // Created with new and never deleted, so it can still be used by ~AtExit(), whatever is
    // destroyed before.
    static auto& one = *new OnePerInstallation<CDataProcessorInterface>;
    return one;
}

// For processes that end without calling PMSFinishDataAccessInfoLib. Static objects are destroyed in the reverse order
// of their creation, so those that writers need are created first.
void finishAtExit() {
    // The results aren't needed. These calls make sure that the static objects behind them are
    // older than atExit, and so are destroyed after it.
    dao::CSqlSession session;
    dao::TableColumns(session, "PMS_RESOURCE");
    CBitsConfigInterface::getInstance()->isCreateBITSTable(0);
    static const struct AtExit {
        ~AtExit() {
            if (CDataProcessorInterface* made = processor().made()) made->finish();
        }
    } atExit;
}

} // namespace

struct CDataProcessorInterface::Stores { // either of the two
    // The queue is declared before the pools that refer to it. Members are destroyed in reverse
    // order, so the threads end before their queue goes away. The same holds for InFiles.
    struct InDatabase {
        CDataReportQueue aggregated{true};
        CDataReportPool writers{aggregated, setting("AGG_COLL_DB_THREAD_COUNT")};
        CDataReportPool normalWriters{CDataReportQueue::getInstance(), setting("SNMP_COLL_DB_THREAD_COUNT")};
    };
    struct InFiles {
        CDataFileStoreQueue data;
        CDataCollectionPool writers{data};
        CTCAFileStoreQueue thresholds;
        CTCACollectionPool thresholdWriters{thresholds};
    };
    // Exactly one of these is filled, by the constructor. Other methods test them instead of the
    // mode.
    std::optional<InDatabase> database;
    std::optional<InFiles> files;
};

// The store type matters just for the call that creates the object; later calls get the existing
// one, whatever they pass.
CDataProcessorInterface& CDataProcessorInterface::getInstance(int storeType) {
    return processor().get([&] {
        auto made = std::make_unique<CDataProcessorInterface>(storeType != 0 ? Files : mode());
        // Called after the constructor, so that static objects created there are also destroyed
        // later than atExit.
        finishAtExit();
        return made;
    });
}

CDataProcessorInterface::Mode CDataProcessorInterface::mode() {
    const CDataProcessorInterface* made = processor().made();
    // Mode has the same numbers as the setting, so 2 becomes Files.
    return made ? made->m_mode : Mode(setting("DATA_SAVE_STYLE"));
}

CDataProcessorInterface::CDataProcessorInterface(Mode mode) : m_mode(mode) {
    // Comes before the stores, because their threads may start to work as soon as they are
    // created.
    CDBStaticInfoInterfaceMgr::initstaticDBMngr();
    m_stores = std::make_unique<Stores>();
    if (mode == Database)
        m_stores->database.emplace();
    else
        m_stores->files.emplace();
}

// Defined here because the header doesn't know the contents of Stores, which unique_ptr needs to
// delete it.
CDataProcessorInterface::~CDataProcessorInterface() = default;

Result CDataProcessorInterface::insertPMSAggData(ReportPtr& record, int storeType) {
    if (!record) return rc::MissingRecord;
    // Done before queueing, since a writer may take the record immediately afterwards.
    for (std::string* text : {&record->strResID, &record->strResName}) *text = dao::toUtf8(std::move(*text));
    auto& [database, files] = *m_stores;
    // Also precedes queueing: a writer could otherwise finish the file before the push lists know
    // that it is wanted.
    if (files && storeType == 1) {
        files->writers.pushFiles.want();
        files->thresholdWriters.pushFiles.want();
    }
    const bool taken = database ? database->aggregated.addReportToQueue(record) : files->data.addReportToQueue(record);
    return taken ? rc::Ok : rc::ProcessStopping;
}

Result CDataProcessorInterface::updateTCAToDataAccessLib(const std::list<StructTCAAlarmInfo>& records) {
    if (auto& files = m_stores->files) {
        // The queue takes ownership, so it gets a copy. The first refusal ends the loop, and
        // records queued before it stay there.
        for (const StructTCAAlarmInfo& record : records)
            if (auto copy = std::make_unique<StructTCAAlarmInfo>(record); !files->thresholds.addTCAToQueue(copy))
                return rc::ProcessStopping;
        return rc::Ok;
    }
    constexpr std::size_t few = 10;
    dao::CSqlSession session;
    std::string table;
    if (const u32 code = CDBTCATableInterface::getActualTableForTCAlarm(session, table))
        return failure(code, " get active tca alarm table failed.");
    // From 11 records on, the bulk update is tried first. If it fails, or for up to 10 records,
    // the ordinary update does the work and its result counts.
    if (records.size() > few && CDBTCATableInterface::updateTCADataToDBBulk(records, table) == rc::Ok) return rc::Ok;
    return CDBTCATableInterface::updateTCADataToDB(records, table);
}

// Guards the three methods below: with files they do nothing but log this and return Ok, so
// callers needn't know the mode.
bool CDataProcessorInterface::isDatabaseMode() const {
    if (m_mode != Database) LogProcess::Info("NOT DATABASEMODE.");
    return m_mode == Database;
}

Result CDataProcessorInterface::updateInstAlarmStatus(const std::list<StructTCAAlarmInfo>& raised) {
    return isDatabaseMode() ? CDBTCATableInterface::updateInstAlarmStatus(raised) : rc::Ok;
}

Result CDataProcessorInterface::clearInstAlarmStatus(const std::list<StructTCAAlarmInfo>& cleared) {
    return isDatabaseMode() ? CDBTCATableInterface::clearInstAlarmStatus(cleared) : rc::Ok;
}

Result CDataProcessorInterface::ClearTCAAlarmByInstIDLst(const std::list<u32>& instanceIds) {
    return isDatabaseMode() ? CDBTCATableInterface::ClearTCAAlarmByInstIDLst(instanceIds) : rc::Ok;
}

void CDataProcessorInterface::notifyDataCompletion(const refl::CDateTime& period) {
    if (!m_stores->files) return;
    m_stores->files->writers.notifyDataCompletion(period);
    m_stores->files->thresholdWriters.notifyDataCompletion(period);
}

// Waits for the records from insertPMSAggData(), not for threshold files.
bool CDataProcessorInterface::waitUntilStored() {
    auto& [database, files] = *m_stores;
    return database ? database->aggregated.waitUntilWritten() : files->data.waitUntilWritten();
}

// The stores remain after this, so a late insertPMSAggData() is refused with ProcessStopping
// instead of reaching a destroyed queue.
void CDataProcessorInterface::finish() {
    if (auto& database = m_stores->database) {
        database->writers.finish();
        database->normalWriters.finish();
    }
    if (auto& files = m_stores->files) {
        files->thresholds.close(); // so that both wait for a full disk at the same time, not one after the other
        files->writers.finish();
        files->thresholdWriters.finish();
    }
}
