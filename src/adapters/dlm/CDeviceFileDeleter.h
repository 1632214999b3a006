#pragma once

#include "pm_common/threads.h"

namespace dlm {

// Not used yet: gets no files. Deletes and renames single files, deletions first.
struct StFileRequest {
    std::string file, newPath; // if newPath is empty, the file is deleted
};
class CDeviceFileDeleter final : private RequestWorkers<StFileRequest, 2> {
public:
    explicit CDeviceFileDeleter(int threads) { activate(threads); }
    ~CDeviceFileDeleter() override { stop(); }
    void addFileToDelete(const std::string& file) { addMsgToQueue({file, {}}, 0); }
    void addFileToRename(const std::string& file, const std::string& newPath) { addMsgToQueue({file, newPath}, 1); }

private:
    void processMsg(StFileRequest&) override;
};

} // namespace dlm
