#pragma once

#include "adapters/bulk_file/device_tasks.h"
#include "adapters/bulk_file/nb_file_writer.h"

namespace bulk_file {

struct StEmptyFiles {      // for devices that measure, but returned nothing for the last period
    std::string_view what; // in log texts
    std::span<const std::pair<int, EnNBFileType>> types; // by resource type
    int minutes = 60, hoursLate = 0;                     // length of periods; delay of their values
    bool endsWithTheHour = false;
};

// Tracks the northbound files that were written. They are kept for external systems; the timer only logs this. Archives
// are created by nbi_export/dlm_archives.h, from other files. Except for startTimer and pushQueue, this is not used
// yet.
class ZARVO_API NBFileCompressor {
public:
    NBFileCompressor(NBFileWriter& writer, const StEmptyFiles& emptyFiles)
        : m_writer(writer),
          m_emptyFiles(emptyFiles) {}

    void startTimer(std::pair<long, long> seconds); // to the first call, and between calls
    void pushQueue(stNBFileGenInfo);
    void clearQueue();
    std::set<stNBFileGenInfo> getQueue() const; // contains a device's file of one kind and period only once
    using Directories = std::map<std::string, EnNBFileType>;
    Directories getDirectories() const; // the files' directories, with the kind of the first file

    using DeviceList = std::set<std::pair<u32, EnNBFileType>>;
    DeviceList getDeviceListFromTask(const CDevInfoMgmt&) const; // which devices measure, and for which files
    void generateEmptyFile(const CDevInfoMgmt&);

protected:
    void addDirectories(Directories);

private:
    NBFileWriter& m_writer;
    const StEmptyFiles& m_emptyFiles;
    mutable std::mutex m_lock;
    std::set<stNBFileGenInfo> m_files;
    Directories m_directories;
    refl::CDateTime m_latest{1900, 1, 1}; // the end of a period
    CTimerHandlerTask::Registration m_timer;
};

// When hourly files would be packed, according to the settings.
ZARVO_API std::pair<long, long> compressionTimer(const refl::CDateTime& now);

} // namespace bulk_file
