#pragma once

#include "adapter_registry/report_sets.h"
#include "adapters/bulk_file/nb_file_writer.h"

// Idle: no task reports anything. What device tasks have measured, on its way into northbound files: one file for each
// kind that the reports belong to.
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
// lie in the memory.
void combinSameTypeReport(const std::vector<ObjectReports>&, std::vector<bulk_file::StNBDLMData> files,
                          const std::shared_ptr<const void>& memory,
                          const std::function<void(bulk_file::StNBDLMData)>& write);

// Its plug-in doesn't hand it out, and its mode is off.
class CKZBulkUtilAdapter : public CDeviceUtilAdapter, private ReportSets {
public:
    explicit CKZBulkUtilAdapter(bulk_file::NBFileWriter& writer) : m_writer(writer) { activate(1); }
    ~CKZBulkUtilAdapter() override { stop(); }
    void writeNBFile(const StructResourceData& record) override { add(record); }

private:
    void write(const StCollectionReport&) override;

    bulk_file::NBFileWriter& m_writer;
};

} // namespace kz
