#pragma once

#include "zarvo_sdk/types.h"

#include <memory>
#include <string>
#include <unordered_map>

struct IndicatorStruct {
    int groupId = 0;
    u32 valueType = 1;
    u16 decimals = 0;
    std::string name;
};
using IndicatorDetails = std::unordered_map<int, IndicatorStruct>; // by id

// Indicators in the configuration database.
namespace TransPMFileCollectionDBInterface {
u32 init();                                                    // reads them; must not be called while archives are read
std::shared_ptr<const IndicatorDetails> getIndicatorsDetail(); // null: they have not been read yet, or there are none
inline const IndicatorStruct* getDetailByInidcator(const IndicatorDetails& all, int id) { // null: unknown
    const auto found = all.find(id);
    return found == all.end() ? nullptr : &found->second;
}
} // namespace TransPMFileCollectionDBInterface
