#pragma once

// Writers of northbound files: collected data as text for systems outside. They stand in
// common/pms/lib/pm_nbi_export.so, which is opened by name; its exports are at the end.
#include "common/nbi_records.h"
#include "zarvo_sdk/export.h"

#include <list>
#include <memory>
#include <string_view>

// A data file that is being written. One that is destroyed before it is finished leaves nothing behind.
class CNBIFile {
public:
    virtual ~CNBIFile() = default;
};
using NBIFilePtr = std::unique_ptr<CNBIFile>;

struct StDLMSysRow {
    std::string moId, endTime;
    std::map<int, std::string> values; // by column, from 1 on
};
using DLMSysRows = std::map<std::string /* type of the object */, StDLMSysRow>;

struct StProvisioRow {
    std::string moType, moId, endTime;
    std::map<int, std::string> values;
};
using ProvisioRows = std::map<std::string /* device */, StProvisioRow>;

// Data sets are written side by side, each by one thread. Results are 0 or an error code. A storage mode of 1 is the
// file service, 0 the local file system.
class CNBIFileWriter {
public:
    virtual ~CNBIFileWriter() = default;
    virtual u32 getWriterType() const = 0; // 0 text files, 1 DLM files, 2 provisioning files

    // A data set from its folder, which is noted in the record, to its end. Whatever becomes of the file,
    // PrepareForPushOrPull or releaseHandle takes it back.
    virtual u32 createFolderHandle(const CNBIConfigData&, CNBIDataHandle&, int /*storageMode*/) { return 0; }
    virtual NBIFilePtr createHandle(const CNBIConfigData&, const CNBIDataHandle&, int /*storageMode*/) { return {}; }
    virtual void writeData(const NBIFilePtr&, std::string_view /*row*/) {}
    virtual void writeData(const NBIFilePtr&, std::string_view /*rows*/, u32 /*rowCount*/) {}
    virtual u32 writeData(const NBIFilePtr&, const DLMSysRows&) { return 0; }
    virtual u32 finishHandle(NBIFilePtr&, const CNBIDataHandle&, bool /*success*/, int /*storageMode*/) { return 0; }
    virtual void PrepareForPushOrPull(NBIFilePtr&, const CNBIConfigData&, int /*storageMode*/) {}
    virtual void releaseHandle(NBIFilePtr& file) { file.reset(); }

    // Provisioning files: one for each period, between these two calls.
    virtual u32 initialProcessing(const CNBIConfigData&, const CNBIDataHandle&) { return 0; }
    virtual void addDataToQueue(std::unique_ptr<ProvisioRows>) {}
    virtual u32 finalProcessing(const CNBIDataHandle&) { return 0; }
};

class CNBIFileCleaner {
public:
    virtual ~CNBIFileCleaner() = default;
    virtual u32 clearOverdueFile(const refl::CDateTime& now, const CNBIConfigData&) = 0; // always 0
};

class CNBIWriterProfile { // a host that has old files removed
public:
    virtual ~CNBIWriterProfile() = default;
    virtual void registerCleaner(CNBIFileCleaner*) = 0; // valid until finalizeWriterAdapter
};

// A finished file, told to the own process (cmd::NBIFileFinished).
struct StNBIFileInfo {
    refl::CDateTime collectionTime;
    std::string path;
};

extern "C" {
// The first call makes the writer that the configuration asks for, and adds it to the list; every later one makes the
// list the same. The plug-in owns it.
ZARVO_API int initializeWriterAdapter(const CNBIConfigData*, CNBIWriterProfile*, std::list<CNBIFileWriter*>*);
// Ends the writer and all its threads, when its files have been given back.
ZARVO_API int finalizeWriterAdapter();

// A DLM writer of the caller's own.
ZARVO_API CNBIFileWriter* getPMSDLMFileWriterInstance(const CNBIConfigData*, CNBIWriterProfile*);
ZARVO_API void releasePMSDLMFileWriterInstance(CNBIFileWriter*);
ZARVO_API void setOldSysDirFlag(bool); // true: DLM files in old folders are not gathered again
}
