#include "file_import/pm_file.h"

#include "common/result_codes.h"
#include "file_import/csv_file.h"
#include "file_import/tar_file.h"
#include "files/vyk.h"
#include "tracelog/tracelog.h"

#include <mutex>

namespace {
constexpr std::uint64_t kLargestArchive = 100 << 20; // uncompressed size
constexpr std::size_t kPortion = 500;                // in memory, a record is much larger than its text
} // namespace

bool TransPMFile::readFiles(std::vector<TarEntry>& files) const {
    const std::string path = getFullFileName(), local = VYK::getAbsolutePath(path);
    TarFile archive(kLargestArchive);
    if (VYK::beforeOpenFile(path) == 0) archive.open(local);
    if (!archive.is_open()) return false;
    TarEntry file;
    auto result = archive.extract_next_file(file);
    for (; result == TarFile::Read; result = archive.extract_next_file(file))
        if (file.name.find(".csv") != std::string::npos) files.push_back(std::move(file));
    if (result == TarFile::TooLarge)
        LogProcess::Warn("The uncompress size of the file is over the limit. - file name : " + local);
    return result == TarFile::End;
}

bool TransPMFile::do_parse(const Send& send) {
    std::vector<TarEntry> files;
    const IndicatorDetails* const indicators = TransPMFileCollectionDBInterface::getIndicatorsDetail();
    if (!indicators || !readFiles(files)) return false;

    // Records are created several times as fast as they are stored. Threads that do this at the same time compete for
    // memory, and slow down each other and the store.
    static std::mutex oneAtATime;
    std::unique_lock turn(oneAtATime);
    ReportList records;
    bool isTaken = true;
    const auto handOn = [&] {
        turn.unlock();
        isTaken = send(records) == 0;
        records.clear();
        turn.lock();
        return isTaken;
    };
    for (TarEntry& file : files) {
        TransPMCSVFile_V2_0LineCommand command(*indicators, [&](ReportPtr record) {
            records.push_back(std::move(record));
            return records.size() < kPortion || handOn();
        });
        const bool isKnown = ParseCSV(std::move(file.content), command);
        if (!isTaken) return false;
        if (!isKnown)
            LogProcess::Error(rc::Failed, "TransPMFile::do_parse file " + file.name + " in " + m_fileName +
                                              " is unkown format. please check it.");
    }
    return handOn();
}
