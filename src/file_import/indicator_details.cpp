/*
 * Keeps one process-wide copy of the indicators and periods, which init() replaces as a whole and
 * getIndicatorsDetail() hands out by pointer.
 */
#include "file_import/indicator_details.h"

#include "data_store/query.h"

namespace {
IndicatorDetails details;
}

u32 TransPMFileCollectionDBInterface::init() {
    IndicatorDetails fresh;
    fresh.periods = {10080, 43200}; // every installation has these, and multiples of five minutes
    // Gives 288 periods, among them 15 and 20; one of 3 or 17 minutes has to come from the second
    // query.
    for (u32 minutes = 5; minutes <= 1440; minutes += 5) fresh.periods.insert(minutes);
    u32 code = query("TransPMFileCollectionDBInterfaceDAO::getIndicatorsDetail__WrapSql", dao::no_param,
                     [&](int id, int groupId, u32 valueType, u16 decimals, std::string name) {
                         fresh.byId[id] = {groupId, valueType, decimals, std::move(name)};
                     },
                     {.failed = {rc::StatementFailed, Say::Error}});
    if (code == rc::Ok)
        code =
            query("TransPMFileCollectionDBInterfaceDAO::getPeriods", dao::no_param,
                  [&](u32 minutes) { fresh.periods.insert(minutes); }, {.failed = {rc::StatementFailed, Say::Error}});
    // If either query fails, the old details are dropped too, so nothing is imported with half a
    // configuration. References into the old maps become invalid here.
    details = code == rc::Ok ? std::move(fresh) : IndicatorDetails{};
    return code;
}

const IndicatorDetails* TransPMFileCollectionDBInterface::getIndicatorsDetail() {
    return details.byId.empty() ? nullptr : &details;
}
