/*
 * Converts the binary Y.1731 statistics of a device to comma-separated text. The parse functions
 * take their bytes from the front of one shared span, so the file header has to be read first; its
 * version then decides the layout of the blocks. A block becomes typed values, written as one row
 * per record, and loss measures also get ratios and a total row. The writer appends texts in the
 * order of the calls.
 */
#include "adapters/pw/statistics_file.h"

#include "common/result_codes.h"
#include "common/text.h"
#include "tracelog/tracelog.h"
#include "typereflect/DateTime.h"

#include <charconv>
#include <cstdlib>

namespace pw {

using namespace CPWStatisticsUtil;

namespace {

constexpr std::int32_t kNoValue = -1879048191; // devices write this if a difference is missing

template <class... Ts> struct Overloaded : Ts... { using Ts::operator()...; };

void appendDataString(std::string& text, const CStatisticsIndicatorData& value) {
    std::visit(Overloaded{[&](InvalidValue) { text += "NA"; }, [&](auto number) { text += convertToString(number); }},
               value);
}

// A double holds each 32-bit value exactly, so accumulate() loses nothing when it converts back to
// an integer. An invalid value counts as 0.
double getDataValue(const CStatisticsIndicatorData& value) {
    return std::visit(Overloaded{[](InvalidValue) { return 0.0; }, [](auto number) { return double(number); }}, value);
}

std::string percentage(double ratio) {
    char text[64];
    return {text, std::to_chars(text, std::end(text), ratio * 100, std::chars_format::fixed, 4).ptr};
}

} // namespace

bool CStatisticsDateTime::parse(Bytes& from) {
    return readUInt16(from, year) && readUInt8(from, month) && readUInt8(from, day) && readUInt8(from, hour) &&
           readUInt8(from, minute) && readUInt8(from, second);
}

std::string CStatisticsDateTime::text(const char* format) const {
    const std::tm fields{.tm_sec = second,
                         .tm_min = minute,
                         .tm_hour = hour,
                         .tm_mday = day,
                         .tm_mon = month - 1,
                         .tm_year = year - 1900};
    return refl::CDateTime(fields, true).AsString(format, true);
}

bool CStatisticsFileHeader::parse(Bytes& from) { return readUInt8(from, version) && createTime.parse(from); }

std::string CStatisticsFileHeader::getHeaderString() const {
    return "version," + std::to_string(version) + ".0\ncreate time," + createTime.text("%Y-%m-%d %H-%M-%S") + "\n";
}

bool CStatisticsServiceHeader::parse(Bytes& from, u8 version) {
    // The whole length is checked first, so the reads below can't fail and their results are
    // ignored.
    if (from.size() < getServiceHeaderLength(version)) return false;
    u8 type = 0;
    u32 zone = 0;
    readUInt8(from, type);
    readUInt32(from, interval);
    readUInt8(from, priority);
    firstDataTime.parse(from);
    readUInt16(from, auxValue);
    if (hasTimeZone(version)) readUInt32(from, zone);
    readUInt32(from, dataLength);
    measureType = type;
    // The offset is read as unsigned and then reinterpreted: 0xFFFFFFC4 means -60 minutes.
    timeZone = hasTimeZone(version) ? std::optional(static_cast<std::int32_t>(zone)) : std::nullopt;
    // The record length is at least 1, so this can't divide by zero. In version 3, 240 bytes of
    // loss data are 240 / 24 = 10 records; a remainder is dropped.
    dataCount = dataLength / getSingleRecordLength(measureType, version);
    return true;
}

std::string CStatisticsServiceHeader::getTimeZoneString() const {
    if (!timeZone) return {};
    // Widened first, because the absolute value of the smallest 32-bit number doesn't fit into 32
    // bits. 330 minutes become 5 and 30, thus "+05:30".
    const std::int64_t minutes = std::abs(std::int64_t(*timeZone));
    const std::string hours = std::to_string(minutes / 60), rest = std::to_string(minutes % 60);
    return (*timeZone < 0 ? "-" : "+") + (hours.size() < 2 ? "0" + hours : hours) + ":" + (rest == "0" ? "00" : rest);
}

std::string CStatisticsServiceHeader::getDataString() const {
    return "DataType,\"" + std::string(getMeasureTypeName(measureType)) + " Interval " + std::to_string(interval) +
           " Priority " + std::to_string(priority) + " FirstDataTime " + firstDataTime.text("%Y-%m-%d %H:%M:%S") +
           getTimeZoneString() + " DataCount " + std::to_string(dataCount) + "\"\n" +
           std::string(getColumnHeader(measureType)) + "\n";
}

bool StatisticsRecord::parse(Bytes& from, u32 measureType) {
    for (u32 i = 0; i < getDataItemCount(measureType); ++i) {
        u32 value = 0;
        if (!readUInt32(from, value)) return false;
        if (getDataItemType(i, measureType) == DataType::Difference)
            m_values[i] = static_cast<std::int32_t>(value);
        else
            m_values[i] = value;
    }
    return true;
}

void StatisticsRecord::setInvalid(u32 count) {
    for (u32 i = 0; i < std::min<std::size_t>(count, m_values.size()); ++i) m_values[i] = InvalidValue{};
}

// This record must have got its values from this function only, because std::get throws if one
// isn't a 64-bit sum.
void StatisticsRecord::accumulate(const StatisticsRecord& other) {
    for (std::size_t i = 0; i < m_values.size(); ++i) {
        // Variants that hold different types are unequal, so a count with the same bits as
        // kNoValue is still added.
        if (!other.m_values[i] || *other.m_values[i] == CStatisticsIndicatorData(kNoValue)) continue;
        const std::int64_t sum = m_values[i] ? std::get<std::int64_t>(*m_values[i]) : 0;
        m_values[i] = sum + static_cast<std::int64_t>(getDataValue(*other.m_values[i]));
    }
}

double StatisticsRecord::valueOf(u32 index) const { return m_values[index] ? getDataValue(*m_values[index]) : 0; }

std::string StatisticsRecord::getRecordString(u32 measureType) const {
    std::string text;
    bool isInvalid = false;
    for (const auto& value : m_values) {
        // Slots beyond the values of the measure type are empty, so a delay record writes two
        // values, not six.
        if (!value) continue;
        appendDataString(text += ',', *value);
        isInvalid = isInvalid || std::holds_alternative<InvalidValue>(*value);
    }
    appendCalcData(text, measureType, isInvalid);
    return text + "\n";
}

void StatisticsRecord::appendCalcData(std::string& text, u32 measureType, bool isInvalid) const {
    for (const LossRatio& ratio : getLossRatioFormula(measureType)) {
        // If nothing was sent, the ratio is 0 instead of a division by zero. 5 lost of 1000 give
        // "0.5000%". In the total row the ratio comes from the sums; it isn't an average of the
        // rows.
        const double sent = valueOf(ratio.sent);
        text += isInvalid ? ",NA" : "," + percentage(sent == 0 ? 0 : valueOf(ratio.lost) / sent) + "%";
    }
}

bool CStatisticsServiceData::parse(Bytes& from, u8 version) {
    // On failure the header's bytes may already be gone from the span, so the caller can't retry
    // from there.
    if (!header.parse(from, version) || header.dataCount > kMostRecords || header.dataLength > from.size())
        return false;
    Bytes data = from.first(header.dataLength);
    // Moves past the records before they are looked at, so the next block can be read even if this
    // one's type is unknown.
    from = from.subspan(header.dataLength);
    records.clear();
    if (getMeasureTypeName(header.measureType).empty() || !hasTimeZone(version)) return true;
    const u32 length = getSingleRecordLength(header.measureType, version);
    for (records.resize(header.dataCount); StatisticsRecord & record : records) {
        // The copy limits parsing to this record. In version 4 it leaves ten bytes unread, which
        // the step by `length` skips.
        Bytes values = data.first(length);
        record.parse(values, header.measureType);
        data = data.subspan(length);
    }
    return true;
}

std::string CStatisticsServiceData::getDataString() const {
    std::string text = header.getDataString();
    StatisticsRecord total;
    int number = 0;
    for (const StatisticsRecord& record : records) {
        text += std::to_string(++number) + record.getRecordString(header.measureType);
        total.accumulate(record);
    }
    if (isLossMeasure(header.measureType)) text += "Total" + total.getRecordString(header.measureType);
    return text;
}

std::string CStatisticsServiceInfo::getDataString() const {
    std::string text = "ServiceInfo,\"" + name + "\"\n";
    for (const CStatisticsServiceData& block : blocks) text += block.getDataString();
    return text;
}

u32 CPWStatisticsWriter::writeHeader(const CStatisticsFileHeader& header) { return write(header.getHeaderString()); }

u32 CPWStatisticsWriter::writeOneServiceData(const CStatisticsServiceInfo& info) { return write(info.getDataString()); }

u32 CPWStatisticsWriter::write(const std::string& text) {
    if (!m_file.is_open()) {
        LogProcess::Warn("Opening the data file failed");
        return rc::Failed;
    }
    // Flushing makes a write error show up in this call's result. The stream keeps its error
    // state, so later calls fail too.
    return m_file << text << std::flush ? rc::Ok : rc::Failed;
}

} // namespace pw
