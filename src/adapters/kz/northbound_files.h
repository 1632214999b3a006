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

class NorthboundFiles { // one in each process
public:
    static NorthboundFiles& getInstance();
    void start(); // starts threads and timers
    void emptyFileGenForMend(u32 devId, refl::CDateTime periodEnd);

    CKZGroupBulkNBFileWriter writer;
    CKZGroupBulkNBFileCompressor compressor;
    CKZGroupBulkDataFileDeleter deleter; // only logs what is old, but doesn't delete files

private:
    NorthboundFiles();
};

} // namespace kz
