#pragma once

#include "adapters/bulk_file/nb_file_writer.h"

namespace bulk_file {

// The rows of a northbound file, arranged as its format says: first what names the object and the period, then the
// measured values. Idle but for the titles.
class RowWriter {
public:
    RowWriter(const NBFileFamily&, const StFileFormat&, std::string device);

    void writeBodyHeader(std::string& text) const;
    // `flush` takes what has gathered in the text, from time to time; false ends the file.
    bool writeBodyData(std::string& text, const StNBDLMData&, const std::function<bool()>& flush);

private:
    using Values = std::vector<std::string_view>;
    struct Column {
        std::size_t number = 0; // 0: the format has none
        const OssTexts* ossValues = nullptr;
    };
    const std::vector<Column>& columnsOf(const Values& meNames);
    bool place(const StAllTaskReport&, const StBulkIndiValues&); // false: nothing was measured
    NBRows arrangement() const;
    void formatRow(std::string& text, const StBulkIndiValues&, const std::string& time);

    const NBFileFamily& m_family;
    const StFileFormat& m_format;
    const std::string m_device;
    Values m_cells; // of the present row
    NBRows m_rows;
    const Values* m_meNames = nullptr; // to which these belong:
    std::vector<Column> m_columns;
};

} // namespace bulk_file
