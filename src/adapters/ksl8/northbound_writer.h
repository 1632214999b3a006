#pragma once

#include "adapter_registry/northbound_report.h"
#include "pm_common/threads.h"

namespace ksl8 {

using ReportSet = std::vector<std::shared_ptr<const StCollectionReport>>;

// Northbound files: one for each report, in a folder for each indicator group, period and time. Each folder with new
// files is sent to the file service as an archive.
class KSLFileWriter final : public RequestWorkers<ReportSet> {
public:
    explicit KSLFileWriter(int threads) { activate(threads); }
    ~KSLFileWriter() override { stop(); }

private:
    void processMsg(ReportSet&) override;

    NorthboundLabels m_labels;
    std::mutex m_archives;
};

// Writes the file of a report, either completely or not at all.
u32 createFolderHandle(const CNBIConfigData&, CNBIDataHandle&);
std::string getFileName(const CNBIDataHandle&);
u32 getRecordsAndGeneratefiles(const StCollectionReport&, const CNBIDataHandle&);

} // namespace ksl8
