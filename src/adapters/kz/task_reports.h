#pragma once

#include "adapters/bulk_file/CBulkMemPool.h"
#include "adapters/bulk_file/bulk_csv.h"

// What device tasks have measured, on its way into northbound files: one file for each kind that the reports belong to.
namespace kz {

struct CKZBulkTaskReport { // of one task, for one object
    u32 devId = 0, indicatorGrpId = 0;
    int granularity = 15; // minutes
    refl::CDateTime time; // end of the period
    std::pair<int, int> object;
    bulk_file::StAllTaskReport values;
};
using ObjectReports = std::vector<CKZBulkTaskReport>; // all tasks of one object

// The files for which `files` has an entry are written in any case, without rows if need be. The texts of the reports
// lie in the pool.
void combinSameTypeReport(const std::vector<ObjectReports>&, std::vector<bulk_file::StNBDLMData> files,
                          const bulk_file::MemPoolPtr&, const std::function<void(bulk_file::StNBDLMData)>& write);

// Idle: its plug-in doesn't hand it out, and its mode is off.
class CKZBulkUtilAdapter : public CDeviceUtilAdapter {
public:
    CKZBulkUtilAdapter(bulk_file::BulkMemPools& pools, bulk_file::NBFileWriter& writer)
        : m_pools(pools),
          m_writer(writer) {}
    void writeNBFile(const StructResourceData&) override;

private:
    bulk_file::BulkMemPools& m_pools;
    bulk_file::NBFileWriter& m_writer;
};

} // namespace kz
