/*
 * Runs the import from two timers of one task. init() creates the drop directory and starts both;
 * each expiry runs parseFiles() or removeFiles() and then starts that timer afresh. parseFiles()
 * lists the waiting archives, rereads the indicator details and hands the archives to a processor
 * with several threads, while removeFiles() deals with those that already end in .bak. The
 * directory and the settings are looked up again on each run.
 */
#include "file_import/import_task.h"

#include "file_import/drop_directory.h"
#include "file_import/file_processor.h"
#include "file_import/indicator_details.h"
#include "file_import/settings.h"
#include "zarvo_sdk/server_paths.h"

#include <algorithm>

namespace {

constexpr long kParseInterval = 60, kRemoveInterval = 3600;
// Ends in a slash because the relative drop directory is appended directly: the default gives
// /opt/backup/vyk/trans/EM_PMDataFile.
const std::string kSingleNodeRoot = "/opt/backup/vyk/";

std::string dropDirectory() { // read again each time, because it may have changed
    CResourceFileManager::getInstance()->addResourceFile(ZarvoGetConfFullPath("zarvo.cfg"));
    return CPMSCommonFunctions::getKwtsConfigValue("PM_DATA_FILE_ROOT_PATH_FOR_UNIX", "trans/EM_PMDataFile");
}

bool isSingleNode() { return importSetting("IsSingleNodeEnv") == 1; }

} // namespace

void TransPMFileTask::init() {
    TransPMFileCollectionDBInterface::init();
    const std::string dir = dropDirectory();
    LogProcess::Warn("g_nodeMode is " + std::to_string(importSetting("IsSingleNodeEnv")));
    if (VYK::mkdir(dir) != 0) LogProcess::Warn("Failed to create dir: " + dir);
    setTimer(m_parseTimerId, kParseInterval);
    LogProcess::Warn("*** Parse PMFile Interval - " + std::to_string(kParseInterval) + " secends, dir: " + dir);
    setTimer(m_removeTimerId, kRemoveInterval);
    LogProcess::Warn("*** Detele PMFile Interval - " + std::to_string(kRemoveInterval) + " secends");
}

// The interval begins now.
void TransPMFileTask::setTimer(long& id, long seconds) {
    DelTaskTimeInterval(id);
    id = SetTaskTimeInterval(seconds);
}

void TransPMFileTask::ZarvoTaskTimeInterval(long timerId) {
    if (timerId == m_parseTimerId) {
        // The timer is set after the work, so a run of 90 seconds is still followed by a full
        // pause of 60 seconds.
        parseFiles();
        setTimer(m_parseTimerId, kParseInterval);
    } else if (timerId == m_removeTimerId) {
        removeFiles();
        setTimer(m_removeTimerId, kRemoveInterval);
    } else {
        LogProcess::Warn("ZarvoTaskTimeInterval() : TimerID not identical!\n");
    }
}

void TransPMFileTask::parseFiles() {
    constexpr const char* suffix = "tar.gz";
    std::vector<TransPMFile> files;
    if (isSingleNode())
        GetFilesForSinNode(kSingleNodeRoot + dropDirectory(), suffix, files);
    else
        get_files(dropDirectory(), suffix, files);
    // A run without archives ends here and costs no database query.
    if (files.empty()) return;

    namespace indicators = TransPMFileCollectionDBInterface;
    indicators::init(); // there may be new ones
    // Null also after a failed query. The archives then stay where they are, and the next run
    // finds them again.
    if (!indicators::getIndicatorsDetail())
        return LogProcess::Warn("Archives are not imported until the indicators and periods can be read");
    LogProcess::Info("There are " + std::to_string(files.size()) + " files at path EM_PMDataFile");
    TransPMFileProccessor<TransPMFile> processor;
    // The setting itself accepts any integer, so the range is enforced here: 0 becomes 1 and 40
    // becomes 15.
    processor.open(std::move(files), std::clamp(importSetting("PM_DATAFILE_THREAD_NUMBER"), 1, 15));
    processor.wait();
}

void TransPMFileTask::removeFiles() {
    constexpr const char* suffix = "tar.gz.bak";
    const int age = importSetting("PM_DATA_FILE_REMOVE_TIME");
    LogProcess::Warn("PM_DATA_FILE_REMOVE_TIME is " + std::to_string(age));
    const std::string dir = dropDirectory();
    if (!isSingleNode()) remove_files(dir, suffix, static_cast<unsigned long>(age));
    RemoveFilesForSinNode(kSingleNodeRoot + dir, suffix, static_cast<unsigned long>(age));
}
