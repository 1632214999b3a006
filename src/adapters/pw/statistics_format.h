#pragma once

#include "zarvo_sdk/types.h"

#include <cstdint>
#include <span>
#include <string_view>

// The Y.1731 statistics files of devices. All numbers are big-endian, without padding:
//
//   file:    version (1), create time (7), blocks
//   block:   measure type (1), interval (4), priority (1), first data time (7), an unused number (2),
//            in versions 3 and 4 the time zone (4), length of its records (4), records
//   record:  values (4 each), in version 4 ten bytes more
//   time:    year (2), month, day, hour, minute, second (1 each)
namespace pw {

using Bytes = std::span<const unsigned char>;

namespace CPWStatisticsUtil {

inline constexpr u32 kMostRecords = 2000; // in a block

// These functions remove a number from the front. False: there are not enough bytes, and nothing is removed.
bool readUInt8(Bytes&, u8& value);
bool readUInt16(Bytes&, u16& value);
bool readUInt32(Bytes&, u32& value);

bool hasTimeZone(u8 version);
u32 getServiceHeaderLength(u8 version);
// 1 if the type or version is unknown; an unknown version is logged.
u32 getSingleRecordLength(u32 measureType, u8 version);

bool isLossMeasure(u32 measureType);
u32 getDataItemCount(u32 measureType);                   // number of values in a record
enum class DataType : u32 { Count = 1, Difference = 4 }; // differences can be negative
DataType getDataItemType(u32 index, u32 measureType);
std::string_view getMeasureTypeName(u32 measureType); // "": unknown
std::string_view getColumnHeader(u32 measureType);    // the same

struct LossRatio { // calculated from two values of a record
    u32 lost, sent;
};
std::span<const LossRatio> getLossRatioFormula(u32 measureType); // local and remote; none for delays

} // namespace CPWStatisticsUtil

} // namespace pw
