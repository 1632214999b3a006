#include "nbi_export/text_writer.h"

#include "common/result_codes.h"
#include "files/vyk.h"
#include "pm_common/failure.h"

namespace nbi_export {

namespace {

CCommFileHandle* opened(const NBIFilePtr& file) {
    if (!file) LogProcess::Warn("Can not get file handle.");
    return static_cast<CCommFileHandle*>(file.get());
}

} // namespace

NBIFilePtr TextFileWriter::start(const std::string& path, const std::string& heading, const std::string& titleLine,
                                 std::shared_ptr<void> place) {
    auto file = std::make_unique<CCommFileHandle>(std::move(place));
    if (const u32 code = file->setFilePath(path); code != rc::Ok) {
        failure(code, "Set file path failed: " + path);
        return {};
    }
    file->writeHead(heading);
    file->writeStream(titleLine, 0);
    return file;
}

void TextFileWriter::writeData(const NBIFilePtr& file, std::string_view row) {
    if (auto* text = opened(file)) text->writeText(row, true);
}

void TextFileWriter::writeData(const NBIFilePtr& file, std::string_view rows, u32 rowCount) {
    if (auto* text = opened(file)) text->writeStream(rows, rowCount);
}

u32 TextFileWriter::finishHandle(NBIFilePtr& handle, const CNBIDataHandle&, bool success, int) {
    if (!handle) return failure(rc::NoFileHandle, "Can not get file handle.");
    if (!success) return failure(rc::DataSetGivenUp, "Input false, file closed.");
    auto& file = static_cast<CCommFileHandle&>(*handle);
    if (const u32 code = file.finishFile(); code != rc::Ok) return failure(code, "Failed to finish writing file.");

    const std::string& path = file.getFilePath();
    const std::size_t name = path.rfind('/') + 1;
    const std::string list = VYK::getAbsolutePath(path.substr(0, name) + "FileList.txt");
    if (file.isListed() || addToList(list, path.substr(name))) return rc::Ok;
    VYK::unlink(path);
    return failure(rc::FileNotWritten, " OUTPUT_DATA_FILE_ERROR:Open FileList.txt Failed! " + list);
}

} // namespace nbi_export
