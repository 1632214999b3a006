#pragma once

#include "adapters/bulk_file/nb_file_writer.h"

namespace bulk_file {

// Creates the rows of a northbound file according to its format: first the object and the period, then the measured
// values. Except for the titles, this is not used yet.
class RowWriter {
public:
    RowWriter(const NBFileFamily&, const StFileFormat&, std::string device);

    void writeBodyHeader(std::string& text) const;
    // `flush` is called from time to time with the text so far; if it returns false, writing stops.
    bool writeBodyData(std::string& text, const StNBDLMData&, const std::function<bool()>& flush);

private:
    using Values = std::vector<std::string_view>;
    struct Column {
        std::size_t number = 0; // 0: not in the format
        const OssTexts* ossValues = nullptr;
    };
    const std::vector<Column>& columnsOf(const Values& meNames);
    bool place(const StAllTaskReport&, const StBulkIndiValues&); // false: nothing was measured
    NBRows arrangement() const;
    void formatRow(std::string& text, const StBulkIndiValues&, const std::string& time);

    const NBFileFamily& m_family;
    const StFileFormat& m_format;
    const std::string m_device;
    Values m_cells; // of the current row
    NBRows m_rows;
    const Values* m_meNames = nullptr; // for these:
    std::vector<Column> m_columns;
};

} // namespace bulk_file
