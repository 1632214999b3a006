#pragma once

#include "adapters/pw/statistics_format.h"

#include <array>
#include <fstream>
#include <optional>
#include <string>
#include <variant>
#include <vector>

// The contents of a Y.1731 statistics file, and their text form. A file is read from the front: the header, and then
// blocks until no bytes are left. Each parse() removes the bytes that it reads. False: they are incomplete, or this is
// not such a file.
namespace pw {

struct CStatisticsDateTime {
    u16 year = 0;
    u8 month = 0, day = 0, hour = 0, minute = 0, second = 0;
    bool parse(Bytes&);
    std::string text(const char* strftimeFormat) const; // "": the time is invalid
};

struct CStatisticsFileHeader {
    u8 version = 0;
    CStatisticsDateTime createTime;
    bool parse(Bytes&);
    std::string getHeaderString() const;
};

struct CStatisticsServiceHeader { // the header of a block
    u32 measureType = 0, interval = 0;
    u8 priority = 0;
    CStatisticsDateTime firstDataTime;
    u16 auxValue = 0;
    std::optional<std::int32_t> timeZone; // minutes from UTC
    u32 dataLength = 0, dataCount = 0;    // size of the records in bytes, and their number
    bool parse(Bytes&, u8 version);
    std::string getTimeZoneString() const; // "+08:00"
    std::string getDataString() const;
};

struct InvalidValue { // shown as "NA"
    bool operator==(const InvalidValue&) const = default;
};
// A count, a difference, or the sum of several.
using CStatisticsIndicatorData = std::variant<InvalidValue, u32, std::int32_t, std::int64_t>;

class StatisticsRecord {
public:
    bool parse(Bytes&, u32 measureType);
    void setInvalid(u32 count);               // the first values of the record
    void accumulate(const StatisticsRecord&); // adds its values, except for those that the device didn't have
    std::string getRecordString(u32 measureType) const;

private:
    void appendCalcData(std::string& text, u32 measureType, bool isInvalid) const;
    double valueOf(u32 index) const; // 0: it has no value
    std::array<std::optional<CStatisticsIndicatorData>, 6> m_values;
};

struct CStatisticsServiceData { // a block
    CStatisticsServiceHeader header;
    std::vector<StatisticsRecord> records; // empty for unknown measure types
    bool parse(Bytes&, u8 version);
    std::string getDataString() const;
};

struct CStatisticsServiceInfo {
    std::string name;
    std::vector<CStatisticsServiceData> blocks;
    std::string getDataString() const;
};

class CPWStatisticsWriter { // its functions return 0 or rc::Failed
public:
    explicit CPWStatisticsWriter(const std::string& path) : m_file(path, std::ios::binary) {}
    u32 writeHeader(const CStatisticsFileHeader&);
    u32 writeOneServiceData(const CStatisticsServiceInfo&);

private:
    u32 write(const std::string& text);
    std::ofstream m_file;
};

} // namespace pw
