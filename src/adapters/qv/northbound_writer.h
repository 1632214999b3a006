#pragma once

#include "adapter_registry/adapter_interface.h"
#include "adapter_registry/northbound_report.h"
#include "common/nbi_writer.h"
#include "pm_common/threads.h"

namespace qv {

struct StReportSet;

// Turns records into northbound text files, one for each device, indicator group, period and time. Records come one by
// one: when more have come, the file is written anew with all of them.
class CQVBulkNBFileWriter final : private RequestWorkers<std::shared_ptr<StReportSet>> {
public:
    explicit CQVBulkNBFileWriter(int threads);
    ~CQVBulkNBFileWriter() override;
    void addMsgToQueue(const StructResourceData&);

private:
    using Key = std::tuple<refl::CDateTime, u32, u32, u32>; // and device, group, period

    void FileWriterinit();
    void processMsg(std::shared_ptr<StReportSet>&) override;
    void getRecordsAndGeneratefiles(const StCollectionReport&);

    CNBIFileWriter* m_writer = nullptr; // of the library; without one nothing is written
    decltype(finalizeWriterAdapter)* m_finalize = nullptr;
    NorthboundLabels m_labels;
    std::mutex m_lock;
    std::map<Key, std::shared_ptr<StReportSet>> m_sets; // kept for an hour after their last record
};

class CQVBulkUtilAdapter : public CDeviceUtilAdapter {
public:
    explicit CQVBulkUtilAdapter(CQVBulkNBFileWriter& writer) : m_writer(writer) {}
    bool isNBFileMode() override;
    void writeNBFile(const StructResourceData& record) override { m_writer.addMsgToQueue(record); }

private:
    CQVBulkNBFileWriter& m_writer;
};

} // namespace qv
