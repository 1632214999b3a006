#pragma once

#include "common/nbi_writer.h"
#include "pm_common/threads.h"

namespace nbi_export {

struct StProvisioFile;
struct StProvisioRequest {
    std::shared_ptr<StProvisioFile> file; // the file that was open when the rows were added
    std::unique_ptr<ProvisioRows> rows;
};

// Writes a provisioning file for each period, compresses it and adds it to the list of its day. Rows are written by a
// separate thread.
class CProvisioFileWriter : public CNBIFileWriter, public CNBIFileCleaner, private RequestWorkers<StProvisioRequest> {
public:
    CProvisioFileWriter() { activate(1); }
    ~CProvisioFileWriter() override { stop(); }

    u32 getWriterType() const override { return 2; }
    u32 initialProcessing(const CNBIConfigData&, const CNBIDataHandle&) override;
    void addDataToQueue(std::unique_ptr<ProvisioRows>) override;
    u32 finalProcessing(const CNBIDataHandle&) override; // waits for the rows until the next period at the latest
    u32 clearOverdueFile(const refl::CDateTime& now, const CNBIConfigData&) override;

private:
    void processMsg(StProvisioRequest&) override;
    std::shared_ptr<StProvisioFile> current();

    std::mutex m_lock;
    std::shared_ptr<StProvisioFile> m_file; // of the current period
    CReqSemaphore m_written;
};

} // namespace nbi_export
