#pragma once

#include "common/result_codes.h"
#include "data_store/resources/logic_ids.h"
#include "dbgate/dbgate.h"
#include <list>
#include <string>

// What the static configuration says. The queries stand in the other files of this folder; here are the library's
// settings files, the upkeep of the configuration's tables, and a message to the collectors.
namespace ZARVO_API CDBStaticInfoInterfaceMgr {

void initstaticDBMngr(); // adds the settings files; again: reads what has changed in them

inline u32 getLogicIdByResIDTypeID(const std::string& resId, long resTypeId, long& logicId) {
    return CLogicIdInfo::getInstance().getLogicIdByResID(resId, resTypeId, logicId);
}
inline void deleteResIdfromMap(const std::list<StResIDTypeIDInfo>& resources) {
    CLogicIdInfo::getInstance().deleteResIdFromLogicMap(resources);
}

Result ExecuteUpdateIndex(dao::CSqlSession&); // rc::IndexFailed: at least one of the tables
// The sample size is for products that estimate; ours read what they need.
Result ExecuteUpdateStatistic(const std::string& table, dao::CSqlSession&, const std::string& database,
                              const std::string& sample);

// For outside callers.
u32 getTableIndexes(const std::string& table, const std::string& database, dao::CSqlSession&,
                    std::list<std::string>& indexes);
void sendASyncMsgToCollector(const char* data, u16 command, u16 procId, long length);

} // namespace CDBStaticInfoInterfaceMgr

using CDBStaticInfoInterfaceMgr::deleteResIdfromMap;
using CDBStaticInfoInterfaceMgr::ExecuteUpdateIndex;
using CDBStaticInfoInterfaceMgr::ExecuteUpdateStatistic;
