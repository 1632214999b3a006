#pragma once

#include "adapters/bulk_file/device_tasks.h"
#include "adapters/bulk_file/nb_file_writer.h"

namespace bulk_file {

struct StEmptyFiles {      // for devices that measure, but gave nothing for the latest period
    std::string_view what; // in log texts
    std::span<const std::pair<int, EnNBFileType>> types; // by resource types
    int minutes = 60, hoursLate = 0;                     // length of periods; how late their values come
    bool endsWithTheHour = false;
};

// Knows the northbound files that were written. They are left as they are, for systems outside: its timer only says so
// in the log. Archives are made by nbi_export/dlm_archives.h, of other files. Idle but for startTimer and pushQueue.
class ZARVO_API NBFileCompressor {
public:
    NBFileCompressor(NBFileWriter& writer, const StEmptyFiles& emptyFiles)
        : m_writer(writer),
          m_emptyFiles(emptyFiles) {}

    void startTimer(std::pair<long, long> seconds); // to the first call, and from call to call
    void pushQueue(stNBFileGenInfo);
    void clearQueue();
    std::set<stNBFileGenInfo> getQueue() const; // a device's file of one kind and period stands there once
    using Directories = std::map<std::string, EnNBFileType>;
    Directories getDirectories() const; // in which the files lie, with the kind of the first one

    using DeviceList = std::set<std::pair<u32, EnNBFileType>>;
    DeviceList getDeviceListFromTask(const CDevInfoMgmt&) const; // who measures, and for which files
    void generateEmptyFile(const CDevInfoMgmt&);

protected:
    void addDirectories(Directories);

private:
    NBFileWriter& m_writer;
    const StEmptyFiles& m_emptyFiles;
    mutable std::mutex m_lock;
    std::set<stNBFileGenInfo> m_files;
    Directories m_directories;
    refl::CDateTime m_latest{1900, 1, 1}; // end of a period
    CTimerHandlerTask::Registration m_timer;
};

// When hourly files would be packed, by the settings.
ZARVO_API std::pair<long, long> compressionTimer(const refl::CDateTime& now);

} // namespace bulk_file
