#pragma once

#include "common/result_codes.h"
#include "typereflect/DateTime.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"
#include <array>
#include <compare>
#include <list>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <utility>

struct StActiveTrendStatusSetItem {
    std::string resID;
    u32 indicatorGroupID = 0, granularity = 0;
    friend auto operator<=>(const StActiveTrendStatusSetItem&, const StActiveTrendStatusSetItem&) = default;
};
enum class EnTrendOperateType : int { Add = 2 }; // 0, 1 and 3 remove items

// Active trend collections. They are read once and then updated by the collection tasks.
class ZARVO_API CActiveTrendStatusSet {
public:
    static CActiveTrendStatusSet& getInstance();
    u32 initializeActiveTrendStatusSetFromDB();
    u32 updateTrendStatus(const std::list<StActiveTrendStatusSetItem>&, EnTrendOperateType);
    bool isTrendStatusActive(const StActiveTrendStatusSetItem&); // for outside callers

private:
    std::mutex m_lock;
    std::set<StActiveTrendStatusSetItem> m_items;
};

struct StTrendDataKey {
    std::string strResID;
    u32 ulLogicID = 0, ulGranularity = 0, ulIndicatorGrpID = 0;
    refl::CDateTime varCollectTime;
};
using TrendValues = std::list<std::pair<int, std::string>>; // by indicator

namespace CDBConfigReaderInterface {
// Gets values from the trend table in use. If the list of its columns is empty, they are read too.
u32 getTrendValue(const StTrendDataKey&, TrendValues&, std::list<std::string>& columns);
} // namespace CDBConfigReaderInterface

struct StRepeatKey {
    int nValue = 0;
    u32 ulValue1 = 0, ulValue2 = 0;
    u8 ucValue1 = 0;
    std::string strText;
    u8 ucValue2 = 0;
    friend auto operator<=>(const StRepeatKey&, const StRepeatKey&) = default;
};

// Caches the columns of trend tables. The rest is not used yet: it checks whether something was seen often enough to
// react to it.
class CIdStringListCache {
public:
    static CIdStringListCache& getInstance();
    int checkRepeat(const StRepeatKey&, int kind); // returns 1 starting at the third time
    int resetRepeat(const StRepeatKey&, int kind); // 0: never seen
    void getTrendValue(const StTrendDataKey&, TrendValues&);

private:
    std::mutex m_lock;
    std::map<StRepeatKey, std::array<u16, 2>> m_repeats; // counters for kind 1, and for all others
    std::map<u32, std::list<std::string>> m_columns;
};
