#pragma once

#include "collect_core/store_records.h"
#include "data_store/library.h"
#include "file_import/pm_file.h"
#include "files/vyk.h"
#include "pm_common/threads.h"
#include "tracelog/tracelog.h"

// Reads files side by side and stores their records. A file gets ".bak" behind its name when everything in it is
// stored; any other keeps its name, and its turn comes again.
template <class File> class TransPMFileProccessor : public ItemPool<File> {
public:
    ~TransPMFileProccessor() override { this->wait(); }

protected:
    void process(File& file) override {
        const std::string name = file.getFullFileName();
        LogProcess::Info("Parse file " + name + " begin.");
        struct stat before {
        }, after{};
        VYK::stat(name, &before);
        std::size_t count = 0;
        const bool isRead = file.do_parse([&](ReportList& records) {
            logRecords(records);
            count += records.size();
            return processPMData(&records, nullptr);
        });
        if (!isRead) return LogProcess::Error(0x39000B42, "Parse file " + name + " failed.");
        if (!PMSWaitUntilStored())
            return LogProcess::Warn("TransPMFileProccessor::svc, Failed to insert the Data in the data base");
        LogProcess::Info("send " + std::to_string(count) + " datas to DB, file " + name + " finish.");

        // Another one may have taken its place meanwhile.
        if (VYK::stat(name, &after) != 0 || after.st_ino != before.st_ino || after.st_size != before.st_size ||
            after.st_mtim.tv_sec != before.st_mtim.tv_sec || after.st_mtim.tv_nsec != before.st_mtim.tv_nsec)
            return;
        if (VYK::rename(name, name + ".bak") != 0) LogProcess::Warn(name + " cannot be renamed and will be read again");
    }

private:
    static void logRecords(const ReportList& records) {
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
