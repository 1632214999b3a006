#include "file_import/indicator_details.h"

#include "data_store/query.h"

namespace {
std::shared_ptr<const IndicatorDetails> details;
}

u32 TransPMFileCollectionDBInterface::init() {
    IndicatorDetails fresh;
    const u32 code = query("TransPMFileCollectionDBInterfaceDAO::getIndicatorsDetail__WrapSql", dao::no_param,
                           [&](int id, int groupId, u32 valueType, u16 decimals, std::string name) {
                               fresh[id] = {groupId, valueType, decimals, std::move(name)};
                           },
                           {.failed = {rc::StatementFailed, Say::Error}});
    details = fresh.empty() ? nullptr : std::make_shared<const IndicatorDetails>(std::move(fresh));
    return code;
}

std::shared_ptr<const IndicatorDetails> TransPMFileCollectionDBInterface::getIndicatorsDetail() { return details; }
