#pragma once

#include "typereflect/DateTime.h"
#include <algorithm>
#include <array>
#include <string_view>

inline const refl::CDateTime MAX_VARDBDATE(2037, 12, 30, 0, 0, 0, 0, true);
inline const refl::CDateTime MIN_VARDBDATE(1979, 12, 30, 0, 0, 0, 0, true);
inline const refl::CDateTime OPEN_TABLE_END(2037, 1, 1, 12, 0, 0, 0, true); // end time of an open partition row

inline constexpr long double FORMULA_INVALID_VALUE = -1879048191.0L; // means "no value", also in data columns
inline constexpr std::string_view INVALID_VALUE_TEXT = "-1879048191";
inline bool isInvalidValue(long double v) {
    return v >= FORMULA_INVALID_VALUE - 1e-8L && v <= FORMULA_INVALID_VALUE + 1e-8L;
}

inline constexpr std::string_view PMSDB = "PMSDB";       // configuration
inline constexpr std::string_view PMDATADB = "PMDataDB"; // values and threshold alarms

// OID templates, and placeholders for the resource's values in OIDs and formulas.
inline constexpr std::string_view IF_SPEED_OID = "1.3.6.1.2.1.2.2.1.5.<INDEX>";
inline constexpr std::string_view INDEX = "<INDEX>", DOT_INDEX = ".<INDEX>";
inline constexpr std::string_view GRANULARITY = "<GRANULARITY>", DOT_GRANULARITY = ".<GRANULARITY>";
inline constexpr std::string_view DOT_TIMEBEGIN = ".<TIMEBEGIN>", DOT_TIMEEND = ".<TIMEEND>";
inline constexpr std::string_view DOT_CARTYPE = ".<CARTYPE>", TRAFFIC_LIMIT = "<TRAFFIC_LIMIT>";

// Hierarchical QoS: the resource's attribute, and the bandwidths that formulas can use.
inline constexpr std::string_view ATTR_HQOS_TYPE = "HQOS_TYPE", HQOS_TYPE = "<HQOS_TYPE>";
inline constexpr std::string_view CAR_BW = "<CAR_BW>", QUEUE_BW = "<QUEUE_BW>", ASSURED_BW = "<ASSURED_BW>";
inline constexpr std::string_view BE_BW = "<BE_BW>", AF1_BW = "<AF1_BW>", AF2_BW = "<AF2_BW>", AF3_BW = "<AF3_BW>",
                                  AF4_BW = "<AF4_BW>", EF_BW = "<EF_BW>", CS6_BW = "<CS6_BW>", CS7_BW = "<CS7_BW>";

// Placeholders that are operands themselves: values of the resource, which are not read from the device.
inline constexpr std::array VALUE_PLACEHOLDERS{HQOS_TYPE, QUEUE_BW,      CAR_BW,      BE_BW,     AF1_BW,
                                               AF2_BW,    AF3_BW,        AF4_BW,      EF_BW,     CS6_BW,
                                               CS7_BW,    TRAFFIC_LIMIT, GRANULARITY, ASSURED_BW};
inline bool containsAny(std::string_view text, const auto& names) {
    return std::ranges::any_of(names, [&](std::string_view name) { return text.find(name) != text.npos; });
}

// The values that devices return instead of a missing one, and how they are displayed.
inline constexpr std::string_view EMPTY_HEX_VALUE = "0000000000000000000000";
inline constexpr std::string_view EMPTY_TIME_VALUE = "0000-00-00 00:00:00+00:00";
inline constexpr std::string_view EMPTY_VALUE_TEXT = "--";

inline constexpr std::string_view LM = "LM", DM = "DM"; // Y.1731: loss and delay measurement
inline constexpr std::string_view FTP = "FTP", SFTP = "SFTP";

// Keys of attributes that several libraries use.
inline constexpr std::string_view DESTINATION_NE_ID = "DESTINATION_NE_ID", SRC_DEV_ID = "SRC_DEV_ID";
inline constexpr std::string_view CLIENT_SESSION_ID = "CLIENT_SESSION_ID";
