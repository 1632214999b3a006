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
    void insertSysRequest();                                        // folders of files that others have written
    static void deleteTimeTempFolder(const std::set<std::string>&); // the time folders in which these paths lie
    static std::string getTarPath(EnNBFileType);                    // folder of archives
};
class CGroupBulkNBFileCompressorForSeg : public bulk_file::NBFileCompressor {
public:
    explicit CGroupBulkNBFileCompressorForSeg(CGroupBulkNBFileWriter&);
};
using CGroupBulkDataFileDeleter = bulk_file::DataFileDeleter;
std::pair<long, long> segmentTimer(const refl::CDateTime& now); // as compressionTimer, for files of six hours

class NorthboundFiles { // of the process
public:
    static NorthboundFiles& getInstance();
    void start(); // threads and timers
    void generateNBFileForMendedData(u32 devId, refl::CDateTime periodEnd);

    CGroupBulkNBFileWriter writer;
    CGroupBulkNBFileCompressor compressor;
    CGroupBulkNBFileCompressorForSeg compressorForSeg;
    CGroupBulkDataFileDeleter deleter;

private:
    NorthboundFiles();
};

} // namespace dlm
