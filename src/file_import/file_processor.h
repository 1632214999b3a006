/*
 * Handles each PM file as an item of a thread pool: do_parse() delivers its records in batches,
 * which go to processPMData(), and the file is renamed only after PMSWaitUntilStored() has
 * succeeded. An earlier exit keeps the name, so the next attempt sends all records of the file
 * again, including those that were already stored.
 */
#pragma once

#include "collect_core/store_records.h"
#include "common/result_codes.h"
#include "data_store/library.h"
#include "file_import/pm_file.h"
#include "files/vyk.h"
#include "pm_common/threads.h"
#include "tracelog/tracelog.h"

#include <tuple>
#include <unistd.h>

// Reads files in parallel and stores their records. When everything in a file is stored, ".bak" is appended to its
// name. Other files keep their names and are read again later.
template <class File> class TransPMFileProccessor : public ItemPool<File> {
public:
    // The wait must happen here and not in the base class: by then this part of the object would
    // be gone, while threads could still call process().
    ~TransPMFileProccessor() override { this->wait(); }

protected:
    void process(File& file) override {
        const std::string name = file.getFullFileName();
        const std::string thread = std::to_string(::gettid());
        // Taken before the file is read, so that a replacement during reading is noticed at the
        // end.
        const auto version = versionOf(name);
        LogProcess::Info("** Thread (" + thread + ") is doing. Parse file " + name + " begin.");
        std::size_t count = 0, valuesInStore = 0;
        const bool isRead = file.do_parse([&](ReportList& records) {
            // Logging and counting come first, because processPMData() may change the list that it
            // gets.
            logRecords(records);
            count += records.size();
            for (const ReportPtr& record : records) valuesInStore += record->lstIndiValue.size();
            if (const int code = processPMData(&records, nullptr)) return code;
            // With batches of 150000 values, the first passes and the second makes 300000, so this
            // thread waits and counts from 0 again.
            if (valuesInStore > kValuesInStore) {
                valuesInStore = 0;
                PMSWaitUntilStored();
            }
            return 0;
        });
        if (!isRead)
            return LogProcess::Error(rc::InputRefused,
                                     "Thread " + thread + " is done. Parse file " + name + " failed.");
        if (!PMSWaitUntilStored())
            return LogProcess::Warn("TransPMFileProccessor::svc, Failed to insert the Data in the data base");
        LogProcess::Info("** Thread (" + thread + ") done. send " + std::to_string(count) + " datas to DB, file " +
                         name + " finish.");

        if (versionOf(name) != version) return; // it was replaced by another file
        if (VYK::rename(name, name + ".bak") != 0) LogProcess::Warn(name + " cannot be renamed and will be read again");
    }

private:
    // A limit for each file, because values need much more memory than their text.
    static constexpr std::size_t kValuesInStore = 200000;

    // Another file under the same name has a different inode, and the nanoseconds reveal a rewrite
    // within the same second that keeps the size.
    static auto versionOf(const std::string& name) {
        struct stat file {};
        VYK::stat(name, &file);
        return std::tuple(file.st_ino, file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec);
    }

    static void logRecords(const ReportList& records) {
        // Returns early, because the texts below would otherwise be built for each value even if
        // nobody logs them.
        if (!LogProcess::isDebugEnabled()) return;
        for (const ReportPtr& record : records) {
            LogProcess::Debug("The file info: DevID: " + std::to_string(record->uDevID) +
                              ", ResID: " + record->strResID + ", ResName: " + record->strResName +
                              ", IndicatorGroupID: " + std::to_string(record->uIndiGroupID));
            for (const StIndicatorValue& value : record->lstIndiValue)
                LogProcess::Debug("IndicatorID: " + std::to_string(value.uIndiID) +
                                  ", IndicatorValue: " + value.strValue.value_or(""));
        }
    }
};
