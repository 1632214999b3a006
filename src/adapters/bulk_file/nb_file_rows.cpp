#include "adapters/bulk_file/nb_file_rows.h"

#include "pm_common/loaded.h"

#include <algorithm>

namespace bulk_file {

namespace {

constexpr std::size_t kBlock = 1 << 16; // number of bytes that are written to a file at a time

bool isUnprintable(char c) { return c < 0x20 || c > 0x7e; }

} // namespace

RowWriter::RowWriter(const NBFileFamily& family, const StFileFormat& format, std::string device)
    : m_family(family),
      m_format(format),
      m_device(std::move(device)),
      m_cells(std::size_t(std::max(format.columns.back().position, 0))),
      m_rows(arrangement()) {}

NBRows RowWriter::arrangement() const {
    Values titles(m_cells.size());
    for (const StFieldInfo& column : m_format.columns)
        if (column.position > 0) titles[std::size_t(column.position) - 1] = column.value;
    NBRows::Layout fields = m_format.bodyHeader;
    if (const auto object = fields.find("MOID"); object != fields.end() && m_family.namesDevicesById())
        object->second.label = "DEV_NAME";
    return {fields, titles};
}

void RowWriter::writeBodyHeader(std::string& text) const {
    m_rows.appendTitles(text);
    text += '\n';
}

const std::vector<RowWriter::Column>& RowWriter::columnsOf(const Values& meNames) {
    const Values* const before = std::exchange(m_meNames, &meNames);
    if (before == m_meNames || (before && *before == meNames)) return m_columns;
    m_columns.clear();
    for (const std::string_view name : meNames) {
        const auto field = std::ranges::find(m_format.columns, name, &StFieldInfo::name);
        Column& column = m_columns.emplace_back();
        if (field != m_format.columns.end() && field->position > 0) {
            column = {std::size_t(field->position), entryOf(m_format.ossValues, field->name)};
            continue;
        }
        LogProcess::Warn("ME Name is not found in PMS to OSS Me Name matching map,Please check the XML format file for "
                         "DLM NB Interface ME Name: " +
                         std::string(name));
    }
    return m_columns;
}

bool RowWriter::place(const StAllTaskReport& report, const StBulkIndiValues& object) {
    const std::vector<Column>& columns = columnsOf(report.meNames);
    bool isAnyMeasured = false;
    for (std::size_t i = 0; i < columns.size(); ++i) {
        const auto& [number, ossValues] = columns[i];
        if (number == 0) continue;
        const std::string_view value = i < object.values.size() ? object.values[i] : std::string_view();
        std::string_view& cell = m_cells[number - 1];
        if (ossValues) {
            const auto text = ossValues->find(value);
            cell = text != ossValues->end() ? std::string_view(text->second) : "";
        } else {
            cell = value;
            isAnyMeasured = isAnyMeasured || !value.starts_with('`');
        }
    }
    return isAnyMeasured;
}

void RowWriter::formatRow(std::string& text, const StBulkIndiValues& object, const std::string& time) {
    const std::size_t begin = m_rows.append(text, {m_device, object.moId, object.moType, time}, m_cells);
    text.erase(std::remove_if(text.begin() + std::ptrdiff_t(begin), text.end(), isUnprintable), text.end());
    text += '\n';
}

bool RowWriter::writeBodyData(std::string& text, const StNBDLMData& data, const std::function<bool()>& flush) {
    const auto length = std::chrono::minutes(data.granularity);
    const std::size_t periods = data.granularity > 0 && data.end > data.start ? (data.end - data.start) / length : 0;
    if (periods == 0) {
        LogProcess::Warn("periodCount is invalid ");
        return false;
    }
    if (data.objects.empty()) LogProcess::Info("DLM DATA MAP is empty!!!");
    std::vector<std::string> times;
    for (std::size_t i = 0; i < periods; ++i) times.push_back((data.start + length * i).AsString("%H%M%S"));

    for (const auto& [key, reports] : data.objects)
        for (std::size_t period = 0; period < periods; ++period) {
            const StBulkIndiValues* last = nullptr;
            bool isAnyMeasured = false;
            for (const StAllTaskReport& report : reports) {
                if (period >= report.periods.size() || !report.periods[period]) continue;
                if (!last || !m_family.joinsReports) std::ranges::fill(m_cells, std::string_view());
                last = &*report.periods[period];
                isAnyMeasured = place(report, *last) || isAnyMeasured;
                if (m_family.joinsReports) continue;
                if (isAnyMeasured) formatRow(text, *last, times[period]);
                isAnyMeasured = false;
            }
            if (isAnyMeasured) formatRow(text, *last, times[period]);
            if (text.size() > kBlock && !flush()) return false;
        }
    return true;
}

} // namespace bulk_file
