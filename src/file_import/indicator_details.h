#pragma once

#include "zarvo_sdk/types.h"

#include <set>
#include <string>
#include <unordered_map>

struct IndicatorStruct {
    int groupId = 0;
    u32 valueType = 1;
    u16 decimals = 0;
    std::string name;
};
struct IndicatorDetails { // data of other indicators and periods is not imported
    std::unordered_map<int, IndicatorStruct> byId;
    std::set<u32> periods; // in minutes
};

// Indicators and periods in the configuration database.
namespace TransPMFileCollectionDBInterface {
u32 init();                                    // reads them; must not be called while archives are read
const IndicatorDetails* getIndicatorsDetail(); // null: they have not been read yet, or there are none
inline const IndicatorStruct* getDetailByInidcator(const IndicatorDetails& all, int id) { // null: unknown
    const auto found = all.byId.find(id);
    return found == all.byId.end() ? nullptr : &found->second;
}
} // namespace TransPMFileCollectionDBInterface
