#pragma once

#include "adapter_registry/report_sets.h"
#include "adapters/bulk_file/nb_file_writer.h"

// Not used yet, because tasks report nothing. Passes the measurements of device tasks to northbound files: one file for
// each kind that the reports belong to.
namespace kz {

struct CKZBulkTaskReport { // a task's report on an object
    u32 devId = 0, indicatorGrpId = 0;
    int granularity = 15; // minutes
    refl::CDateTime time; // end of the period
    std::pair<int, int> object;
    bulk_file::StAllTaskReport values;
};
using ObjectReports = std::vector<CKZBulkTaskReport>; // the reports of all tasks on an object

// Files with an entry in `files` are always written, if necessary without rows. The texts of the reports are stored in
// `memory`.
void combinSameTypeReport(const std::vector<ObjectReports>&, std::vector<bulk_file::StNBDLMData> files,
                          const std::shared_ptr<const void>& memory,
                          const std::function<void(bulk_file::StNBDLMData)>& write);

// The plug-in doesn't provide it, and its mode is off.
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
