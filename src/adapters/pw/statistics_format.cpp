/*
 * Describes the layout of the files with one table, in which the measure type is the index of the
 * row. Unknown types get row 0, whose defaults let callers calculate without special cases. The
 * readers take big-endian numbers from the front of a span. The version changes the lengths, but
 * not the values of a record.
 */
#include "adapters/pw/statistics_format.h"

#include "common/result_codes.h"
#include "tracelog/tracelog.h"

#include <string>

namespace pw::CPWStatisticsUtil {

namespace {

// The defaults describe an unknown type: no name, an empty range of differences, and a length of
// 1, by which callers can divide.
struct MeasureType {
    std::string_view name, columns;
    u32 items = 1;
    u32 firstDifference = 1, endOfDifferences = 1;
    u32 recordLength = 1; // in version 3
};

constexpr std::string_view kLossColumns = "Index, LocalSend, LocalReceive, RemoteSend, RemoteReceive, LocalLoss, "
                                          "RemoteLoss, LocalLossRatio, RemoteLossRatio",
                           kDelayColumns = "Index, Delay(us), Jitter(us)";
constexpr MeasureType kMeasureTypes[] = {
    {},
    {"Single Eth-LM", kLossColumns, 6, 4, 6, 24},
    {"Dual Eth-LM", kLossColumns, 6, 4, 6, 24},
    {"One-way Eth-DM", kDelayColumns, 2, 0, 1, 8},
    {"Two-way Eth-DM", kDelayColumns, 2, 0, 1, 8},
};
// So a loss record has 24 + 10 = 34 bytes, and a delay record 8 + 10 = 18.
constexpr u32 kLongerInVersion4 = 10;
// Indexes of values in a record, in the order of the ratio columns: LocalLoss / RemoteSend, then
// RemoteLoss / LocalSend.
constexpr LossRatio kLossRatios[] = {{4, 2}, {5, 0}};

const MeasureType& describe(u32 measureType) {
    return kMeasureTypes[measureType < std::size(kMeasureTypes) ? measureType : 0];
}

template <class T> bool read(Bytes& from, T& value) {
    if (from.size() < sizeof(T)) return false;
    value = 0;
    // The first byte is the highest: 0x01 0x02 gives 1 * 256 + 2 = 258.
    for (const unsigned char byte : from.first(sizeof(T))) value = static_cast<T>(value << 8 | byte);
    from = from.subspan(sizeof(T));
    return true;
}

} // namespace

bool readUInt8(Bytes& from, u8& value) { return read(from, value); }
bool readUInt16(Bytes& from, u16& value) { return read(from, value); }
bool readUInt32(Bytes& from, u32& value) { return read(from, value); }

bool hasTimeZone(u8 version) { return version == 3 || version == 4; }

u32 getServiceHeaderLength(u8 version) { return hasTimeZone(version) ? 23 : 19; }

u32 getSingleRecordLength(u32 measureType, u8 version) {
    const MeasureType& type = describe(measureType);
    if (version == 3) return type.recordLength;
    if (version == 4) return type.name.empty() ? type.recordLength : type.recordLength + kLongerInVersion4;
    LogProcess::Error(rc::Failed,
                      "fail to parse the y1731 binary file , wrong file version: " + std::to_string(version));
    return 1;
}

bool isLossMeasure(u32 measureType) { return measureType == 1 || measureType == 2; }
u32 getDataItemCount(u32 measureType) { return describe(measureType).items; }
DataType getDataItemType(u32 index, u32 measureType) {
    const MeasureType& type = describe(measureType);
    // The end is exclusive: in a loss record, values 4 and 5 are differences; in a delay record,
    // only value 0.
    return index >= type.firstDifference && index < type.endOfDifferences ? DataType::Difference : DataType::Count;
}
std::string_view getMeasureTypeName(u32 measureType) { return describe(measureType).name; }
std::string_view getColumnHeader(u32 measureType) { return describe(measureType).columns; }
std::span<const LossRatio> getLossRatioFormula(u32 measureType) {
    return isLossMeasure(measureType) ? std::span(kLossRatios) : std::span<const LossRatio>();
}

} // namespace pw::CPWStatisticsUtil
