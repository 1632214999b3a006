#include "common/nbi_writer.h"
#include "nbi_export/common_writer.h"
#include "nbi_export/dlm_writer.h"
#include "nbi_export/kwts_writer.h"
#include "nbi_export/provisio_writer.h"
#include "tracelog/tracelog.h"

using namespace nbi_export;

namespace {

std::list<std::unique_ptr<CNBIFileWriter>> g_writers; // at most one

std::unique_ptr<CNBIFileWriter> newWriter(u32 writerType) {
    switch (writerType) {
    case 1: return std::make_unique<KWTSCommonFileWriter_R>();
    case 2: return std::make_unique<CPMSDLMFileWriter_R>();
    case 4: return std::make_unique<CProvisioFileWriter>();
    default: return std::make_unique<CPMSCommonFileWriter_R>();
    }
}

} // namespace

int initializeWriterAdapter(const CNBIConfigData* config, CNBIWriterProfile* profile,
                            std::list<CNBIFileWriter*>* list) {
    const _TraceFunction trace;
    if (!g_writers.empty()) {
        LogProcess::Debug("Already initialized.");
        list->clear();
    } else {
        g_writers.push_back(newWriter(config->writerType));
        auto* cleaner = dynamic_cast<CNBIFileCleaner*>(g_writers.back().get());
        if (profile && cleaner) profile->registerCleaner(cleaner);
    }
    for (const auto& writer : g_writers) list->push_back(writer.get());
    return 0;
}

int finalizeWriterAdapter() {
    const _TraceFunction trace;
    g_writers.clear();
    return 0;
}

CNBIFileWriter* getPMSDLMFileWriterInstance(const CNBIConfigData*, CNBIWriterProfile*) {
    return new CPMSDLMFileWriter_R;
}

void releasePMSDLMFileWriterInstance(CNBIFileWriter* writer) { delete writer; }

void setOldSysDirFlag(bool done) { doneWithOldFolders(done); }
