#pragma once

#include "adapter_registry/adapter_interface.h"
#include "adapter_registry/northbound_report.h"
#include "adapter_registry/report_sets.h"
#include "common/nbi_writer.h"

namespace qv {

// Not used yet: it starts with the plug-in, but gets no records. Writes them to northbound text files, one for each
// device, indicator group, period and time.
class CQVBulkNBFileWriter final : private ReportSets {
public:
    explicit CQVBulkNBFileWriter(int threads);
    ~CQVBulkNBFileWriter() override;
    void addMsgToQueue(const StructResourceData&);

private:
    void FileWriterinit();
    void write(const StCollectionReport&) override;

    CNBIFileWriter* m_writer = nullptr; // owned by the library; null: nothing is written
    decltype(finalizeWriterAdapter)* m_finalize = nullptr;
    NorthboundLabels m_labels;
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
