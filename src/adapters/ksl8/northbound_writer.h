#pragma once

#include "adapter_registry/northbound_report.h"
#include "pm_common/threads.h"

namespace ksl8 {

using ReportSet = std::vector<std::shared_ptr<const StCollectionReport>>;

// Northbound files: one for each report, in a folder for each indicator group, period and time. The folders that a set
// of reports touches go to the file service, each in one archive.
class KSLFileWriter final : public RequestWorkers<ReportSet> {
public:
    explicit KSLFileWriter(int threads) { activate(threads); }
    ~KSLFileWriter() override { stop(); }

private:
    void processMsg(ReportSet&) override;

    NorthboundLabels m_labels;
    std::mutex m_archives;
};

// The file of one report, whole or not at all.
u32 createFolderHandle(const CNBIConfigData&, CNBIDataHandle&);
std::string getFileName(const CNBIDataHandle&);
u32 getRecordsAndGeneratefiles(const StCollectionReport&, const CNBIDataHandle&);

} // namespace ksl8
