#include "adapters/qv/northbound_writer.h"

#include "adapters/qv/settings.h"
#include "loggers/utility_logger.h"
#include "pm_common/failure.h"
#include "pm_common/nbi_format.h"
#include "pm_common/nbi_profile.h"
#include "zarvo_sdk/server_paths.h"

#include <algorithm>
#include <charconv>
#include <dlfcn.h>

namespace qv {

namespace {

constexpr int kFileService = 1; // the destination of the files
constexpr u32 kRowsAtOnce = 5000;

// Decimal values are rounded to the indicator's precision.
void appendValue(std::string& row, const std::string& text, const StReportIndicator& indicator) {
    constexpr u32 decimal = 2;
    double number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    const bool isNumber = error == std::errc() && end == text.data() + text.size();
    if (isNumber && std::abs(number - static_cast<double>(FORMULA_INVALID_VALUE)) <= 2) return;
    std::array<char, 512> digits;
    if (isNumber && indicator.uValueType == decimal)
        if (const auto written =
                std::to_chars(digits.begin(), digits.end(), number, std::chars_format::fixed, indicator.usPrecision);
            written.ec == std::errc()) {
            row.append(digits.begin(), written.ptr);
            return;
        }
    appendField(row, text);
}

// False: the resource has no values, and therefore no row.
bool appendRow(std::string& rows, const CNBIDataHandle& data, const StCollectionReport& report,
               const StReportResource& resource, std::string_view time) {
    const std::size_t before = rows.size();
    appendLabels(rows, data, resource, time);
    bool hasValue = false;
    for (std::size_t i = 0; i < report.lstIndicator.size(); ++i) {
        rows += ',';
        if (i >= resource.lstValue.size() || !resource.lstValue[i] || resource.lstValue[i]->starts_with('`')) continue;
        appendValue(rows, *resource.lstValue[i], report.lstIndicator[i]);
        hasValue = true;
    }
    rows += '\n';
    if (!hasValue) rows.resize(before);
    return hasValue;
}

// Returns a time in the files' format.
std::string collectionTime(refl::CDateTime time, const CNBIConfigData& config) {
    if (config.convertToLocal && config.shiftMinutes > 0 && time >= config.shiftBegin && time < config.shiftEnd)
        time.AddMin(config.shiftMinutes);
    return time.AsString("%Y-%m-%d %H:%M:%S", !config.convertToLocal);
}

} // namespace

CQVBulkNBFileWriter::CQVBulkNBFileWriter(int threads) {
    FileWriterinit();
    activate(threads);
}

CQVBulkNBFileWriter::~CQVBulkNBFileWriter() {
    stop();
    if (m_finalize) m_finalize();
}

void CQVBulkNBFileWriter::FileWriterinit() {
    std::string path;
    ns_zarvosdk_wrap::GrxGetServerPath(path);
    path += "common/pms/lib/pm_nbi_export.so";
    LogProcess::Info("DLL_LOAD Loading DLL:" + path);
    void* const library = ::dlopen(path.c_str(), RTLD_LAZY | RTLD_NODELETE);
    if (!library) {
        const char* reason = ::dlerror();
        failure(rc::LibraryNotOpened, "Dll open failed. " + std::string(reason ? reason : path));
        return;
    }
    const auto initialize =
        reinterpret_cast<decltype(initializeWriterAdapter)*>(::dlsym(library, "initializeWriterAdapter"));
    m_finalize = reinterpret_cast<decltype(finalizeWriterAdapter)*>(::dlsym(library, "finalizeWriterAdapter"));
    if (!initialize || !m_finalize) {
        failure(rc::NoEntryPoint, "Get interface failed.");
        return;
    }
    CNBIConfigData config;
    CNBIProfileParser::getNBIConfigData(config);
    std::list<CNBIFileWriter*> writers;
    initialize(&config, nullptr, &writers);
    constexpr u32 textFiles = 0; // other types don't accept rows of text
    const auto writer = std::ranges::find(writers, textFiles, &CNBIFileWriter::getWriterType);
    if (writer != writers.end()) m_writer = *writer;
}

void CQVBulkNBFileWriter::addMsgToQueue(const StructResourceData& record) {
    if (!m_writer) {
        failure(rc::MissingRecord, "Writter Not Loaded - NBI files will not be generated");
        return;
    }
    add(record);
}

void CQVBulkNBFileWriter::write(const StCollectionReport& report) {
    const CUtilityLogger duration("CQVBulkNBFileWriter, file generation");
    CNBIConfigData config;
    CNBIProfileParser::getNBIConfigData(config);
    CNBIDataHandle data = m_labels.setDataHandle(report);
    if (const u32 code = m_writer->createFolderHandle(config, data, kFileService)) {
        failure(code, "Failed to create folder, IGroup:" + std::to_string(data.groupId) +
                          " Period:" + std::to_string(data.granularity));
        return;
    }
    NBIFilePtr file = m_writer->createHandle(config, data, kFileService);
    const std::string time = collectionTime(report.varMonitorTime, config);
    std::string rows;
    u32 count = 0;
    const auto flush = [&] {
        m_writer->writeData(file, rows, std::exchange(count, 0));
        rows.clear();
    };
    for (const StReportResource& resource : report.lstResource) {
        count += appendRow(rows, data, report, resource, time);
        if (count == kRowsAtOnce) flush();
    }
    flush();
    m_writer->finishHandle(file, data, true, kFileService);
    m_writer->PrepareForPushOrPull(file, config, kFileService);
}

bool CQVBulkUtilAdapter::isNBFileMode() { return setting("PMS_DLM_DATA_STORAGE_MODE") == 1; }

} // namespace qv
