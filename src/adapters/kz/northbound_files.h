#pragma once

#include "adapters/bulk_file/nb_file_compressor.h"
#include "adapters/bulk_file/old_archives.h"

// The northbound files of KZ devices.
namespace kz {

using CKZGroupBulkStaticInfo = bulk_file::GroupFormats;
using CKZGroupBulkNBFileWriter = bulk_file::NBFileWriter;
using CKZGroupBulkNBFileCompressor = bulk_file::NBFileCompressor;
using CKZGroupBulkDataFileDeleter = bulk_file::DataFileDeleter;

extern const bulk_file::NBFileFamily kNorthboundFiles;

class NorthboundFiles { // of the process
public:
    static NorthboundFiles& getInstance();
    void start(); // threads and timers
    void emptyFileGenForMend(u32 devId, refl::CDateTime periodEnd);

    CKZGroupBulkNBFileWriter writer;
    CKZGroupBulkNBFileCompressor compressor;
    CKZGroupBulkDataFileDeleter deleter; // its log tells what is old, and no file goes

private:
    NorthboundFiles();
};

} // namespace kz
