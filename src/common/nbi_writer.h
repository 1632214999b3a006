#pragma once

// Writers of northbound files, which pass collected data to external systems as text. They are in
// common/pms/lib/pm_nbi_export.so, which is opened by name. Its exports are at the end of this file.
#include "common/nbi_records.h"
#include "zarvo_sdk/export.h"

#include <list>
#include <memory>
#include <string_view>

// A data file that is being written. If it is destroyed before it is finished, nothing remains of it.
class CNBIFile {
public:
    virtual ~CNBIFile() = default;
};
using NBIFilePtr = std::unique_ptr<CNBIFile>;

struct StDLMSysRow {
    std::string moId, endTime;
    std::map<int, std::string> values; // by column, starting at 1
};
using DLMSysRows = std::map<std::string /* type of the object */, StDLMSysRow>;

struct StProvisioRow {
    std::string moType, moId, endTime;
    std::map<int, std::string> values;
};
using ProvisioRows = std::map<std::string /* device */, StProvisioRow>;

// Several data sets can be written in parallel, each by one thread. Functions return 0 or an error code. Storage mode 1
// is the file service, 0 the local file system.
class CNBIFileWriter {
public:
    virtual ~CNBIFileWriter() = default;
    virtual u32 getWriterType() const = 0; // 0 text files, 1 DLM files, 2 provisioning files

    // The steps of writing a data set. createFolderHandle stores the folder in the record. Whatever happens to the
    // file, it must be returned with PrepareForPushOrPull or releaseHandle.
    virtual u32 createFolderHandle(const CNBIConfigData&, CNBIDataHandle&, int /*storageMode*/) { return 0; }
    virtual NBIFilePtr createHandle(const CNBIConfigData&, const CNBIDataHandle&, int /*storageMode*/) { return {}; }
    virtual void writeData(const NBIFilePtr&, std::string_view /*row*/) {}
    virtual void writeData(const NBIFilePtr&, std::string_view /*rows*/, u32 /*rowCount*/) {}
    virtual u32 writeData(const NBIFilePtr&, const DLMSysRows&) { return 0; }
    virtual u32 finishHandle(NBIFilePtr&, const CNBIDataHandle&, bool /*success*/, int /*storageMode*/) { return 0; }
    virtual void PrepareForPushOrPull(NBIFilePtr&, const CNBIConfigData&, int /*storageMode*/) {}
    virtual void releaseHandle(NBIFilePtr& file) { file.reset(); }

    // Provisioning files: one for each period, written between these two calls.
    virtual u32 initialProcessing(const CNBIConfigData&, const CNBIDataHandle&) { return 0; }
    virtual void addDataToQueue(std::unique_ptr<ProvisioRows>) {}
    virtual u32 finalProcessing(const CNBIDataHandle&) { return 0; }
};

class CNBIFileCleaner {
public:
    virtual ~CNBIFileCleaner() = default;
    virtual u32 clearOverdueFile(const refl::CDateTime& now, const CNBIConfigData&) = 0; // always 0
};

class CNBIWriterProfile { // for hosts that want old files to be deleted
public:
    virtual ~CNBIWriterProfile() = default;
    virtual void registerCleaner(CNBIFileCleaner*) = 0; // valid until finalizeWriterAdapter
};

// A finished file, reported to the same process (cmd::NBIFileFinished).
struct StNBIFileInfo {
    refl::CDateTime collectionTime;
    std::string path;
};

extern "C" {
// The first call creates the configured writer and adds it to the list. Later calls replace the contents of the list
// with it. The plug-in owns it.
ZARVO_API int initializeWriterAdapter(const CNBIConfigData*, CNBIWriterProfile*, std::list<CNBIFileWriter*>*);
// Stops the writer and all its threads, after its files have been returned.
ZARVO_API int finalizeWriterAdapter();

// A separate DLM writer for the caller.
ZARVO_API CNBIFileWriter* getPMSDLMFileWriterInstance(const CNBIConfigData*, CNBIWriterProfile*);
ZARVO_API void releasePMSDLMFileWriterInstance(CNBIFileWriter*);
ZARVO_API void setOldSysDirFlag(bool); // true: DLM files in old folders are not packed again
}
