#pragma once

#include "adapters/bulk_file/nb_file_compressor.h"

// The northbound files of KZ devices.
namespace kz {

using CKZGroupBulkStaticInfo = bulk_file::GroupFormats;
using CKZGroupBulkNBFileWriter = bulk_file::NBFileWriter;
using CKZGroupBulkNBFileCompressor = bulk_file::NBFileCompressor;

extern const bulk_file::NBFileFamily kNorthboundFiles;

class NorthboundFiles { // of the process
public:
    static NorthboundFiles& getInstance();
    void start(); // threads and timers
    void emptyFileGenForMend(u32 devId, refl::CDateTime periodEnd);

    CKZGroupBulkNBFileWriter writer;
    CKZGroupBulkNBFileCompressor compressor;

private:
    NorthboundFiles();
};

} // namespace kz
