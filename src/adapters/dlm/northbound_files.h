#pragma once

#include "adapters/bulk_file/nb_file_compressor.h"
#include "adapters/bulk_file/old_archives.h"

// The northbound files of DLM devices.
namespace dlm {

using CGroupBulkStaticInfo = bulk_file::GroupFormats;
CGroupBulkStaticInfo& formats();

using CGroupBulkNBFileWriter = bulk_file::NBFileWriter;
extern const bulk_file::NBFileFamily kNorthboundFiles;

class CGroupBulkNBFileCompressor : public bulk_file::NBFileCompressor {
public:
    explicit CGroupBulkNBFileCompressor(CGroupBulkNBFileWriter&);
    void insertSysRequest();                                        // for folders with files from other processes
    static void deleteTimeTempFolder(const std::set<std::string>&); // deletes the time folders that contain these paths
    static std::string getTarPath(EnNBFileType);                    // the folder for archives
};
class CGroupBulkNBFileCompressorForSeg : public bulk_file::NBFileCompressor {
public:
    explicit CGroupBulkNBFileCompressorForSeg(CGroupBulkNBFileWriter&);
};
using CGroupBulkDataFileDeleter = bulk_file::DataFileDeleter;
std::pair<long, long> segmentTimer(const refl::CDateTime& now); // like compressionTimer, but for six-hour files

class NorthboundFiles { // one in each process
public:
    static NorthboundFiles& getInstance();
    void start(); // starts threads and timers
    void generateNBFileForMendedData(u32 devId, refl::CDateTime periodEnd);

    CGroupBulkNBFileWriter writer;
    CGroupBulkNBFileCompressor compressor;
    CGroupBulkNBFileCompressorForSeg compressorForSeg;
    CGroupBulkDataFileDeleter deleter;

private:
    NorthboundFiles();
};

} // namespace dlm
