/*
 * Checks how CSV text becomes records, and what is logged about data that is left out. recordsOf()
 * runs the parser with a fixed set of indicators and writes each record as a line of text, so a
 * test case is just a pair of strings. The log test relies on the running total of captured lines,
 * so the order of its calls matters.
 */
#include "file_import/csv_file.h"
#include "tracelog/log_capture.h"

#include <gmock/gmock.h>

namespace {

// Indicators 5 and 8 share group 20 and 7 is in group 10, so one line with all three must give two
// records. 15 minutes is the only known period.
const IndicatorDetails kIndicators{
    {{5, {20, 2, 3, "five"}}, {7, {10, 1, 0, "seven"}}, {8, {20, 2, 3, "eight"}}},
    {15},
};

// Returns the records in short: <device>/<resource>/<name> g<group> <time>/<granularity> <id>=<value>... A "!" at the
// end means that the text was not read completely.
std::string recordsOf(const std::string& text) {
    std::string all;
    TransPMCSVFile_V2_0LineCommand command(kIndicators, [&](ReportPtr record) {
        all += std::to_string(record->uDevID) + '/' + record->strResID + '/' + record->strResName + " g" +
               std::to_string(record->uIndiGroupID) + ' ' + record->varMonitorTime.AsString("%Y-%m-%d %H:%M", true) +
               '/' + std::to_string(record->uGranularity);
        for (const StIndicatorValue& value : record->lstIndiValue)
            all += ' ' + std::to_string(value.uIndiID) + '=' + *value.strValue;
        all += '\n';
        // True asks for more records; these tests never stop the parser early.
        return true;
    });
    // Records that were passed on before an unknown line remain in the result, in front of the
    // mark.
    return ParseCSV(text, command) ? all : all + '!';
}

} // namespace

// Among the rules shown: a value is everything after the first colon, so 7:2:1 gives 7=2:1; if an
// indicator is repeated in a line, its first value counts; without a resource, NE=12 is used; and
// NEINFO applies to the lines after it.
TEST(CsvFile, ConvertsLinesToRecords) {
    const std::string head = "VERSION,2.0\nNEINFO,12\nTIME,202403011015,15\n", time = " 2024-03-01 10:15/15 ";
    const struct {
        std::string text, records;
    } cases[] = {
        {"", ""},
        {head + "DATA,,R1,GE0/0/1,5:1,7:2,8:3\n",
         "12/R1/GE0/0/1 g10" + time + "7=2\n12/R1/GE0/0/1 g20" + time + "5=1 8=3\n"},
        {head + "DATA,,R1,N,12:,:3,abc,7:2:1\r\n\r\nDATA,,R2,N,7:3", "12/R1/N g10" + time + "7=2:1\n"},
        {head + "DATA,,R1,N\nNMSINFO\nDATA,,R1,N,6:1\n", ""},
        {head + "DATA,,\"a,\n\"\"b\",\"\",7:\"1\"\n", "12/a,\nb/ g10" + time + "7=1\n"},
        {head + "DATA,,,,7:1,\n", "12/NE=12/ g10" + time + "7=1\n"},
        {head + "DATA,,R,N,7:1,5:2,7:3,5:4,7:5\nDATA,,R,N,7:6\n",
         "12/R/N g10" + time + "7=1\n12/R/N g20" + time + "5=2\n12/R/N g10" + time + "7=6\n"},
        {"TIME,202403011015,15\nDATA,,R,N,7:1\nNEINFO, 13x\nDATA,,R,N,7:1\n",
         "0/R/N g10" + time + "7=1\n13/R/N g10" + time + "7=1\n"},
        {head + "DATA,,R,N,7:1\nUNKNOWN\nDATA,,R,N,7:2\n", "12/R/N g10" + time + "7=1\n!"},
        {"NEINFO\n", "!"},
        {"TIME,202403011015\n", "!"},
        {"VERSION\n", "!"},
        {"VERSION,2.00\n", "!"},
        {"version,2.0\n", "!"},
        {"\nVERSION,2.0\n", "!"},
        {"\xef\xbb\xbfVERSION,2.0\n", "!"},
        {"VERSION,3.0", ""}, // a line without an end is ignored
        {"NMSINFO" + std::string(2'000'000, ',') + '\n', "!"},
    };
    // Shortened because one of the texts consists of two million commas.
    for (const auto& [text, records] : cases) EXPECT_EQ(recordsOf(text), records) << text.substr(0, 200);
}

TEST(CsvFile, LogsSkippedDataOnce) {
    const LogCapture log;
    std::string data;
    // Three equal lines, each with an unknown and a known indicator, show whether a message is
    // repeated.
    for (int i = 0; i < 3; ++i) data += "DATA,,R,N,9999:1,7:1\n";
    EXPECT_EQ(recordsOf(data), "");
    // No time, a digit too few, 30 February, hour 24, and no number at all.
    for (const char* const time : {"", "20240301101", "202402301015", "202403012415", "in the morning"})
        EXPECT_EQ(recordsOf("TIME," + std::string(time) + ",15\n" + data), "") << time;
    EXPECT_EQ(recordsOf("TIME,202403011015,17\n" + data), "");
    // One message for each of the seven texts so far: one without TIME, five with a bad time and
    // one with an unknown period. None is repeated for the three lines.
    EXPECT_EQ(log.lines().size(), 7u);
    recordsOf("TIME,202403011015,15\n" + data);
    EXPECT_EQ(log.lines().size(), 8u);
    EXPECT_TRUE(log.has("Indicator 9999 not supported!"));
    // The quotation mark is never closed, so the line breaks after it belong to the field and both
    // DATA lines count as one incomplete line.
    recordsOf("NEINFO,12\nDATA,,R,5\" disk,7:1\nDATA,,R,N,7:1\n");
    EXPECT_TRUE(log.has("The last line is incomplete and was skipped, size: 30"));

    std::string unknown;
    // 5,000 different unknown indicators: here the messages aren't repetitions, but their number
    // is still limited to 1,000.
    for (int id = 10000; id < 15000; ++id) unknown += "," + std::to_string(id) + ":1";
    const std::size_t before = log.lines().size();
    recordsOf("TIME,202403011015,15\nDATA,,R,N" + unknown + "\n");
    EXPECT_EQ(log.lines().size(), before + 1000);
}
