#pragma once

#include "common/result_codes.h"
#include "data_store/resources/logic_ids.h"
#include "dbgate/dbgate.h"
#include <list>
#include <string>

// The static configuration. The queries are in the other files of this folder. This file has the library's settings
// files, the maintenance of the tables, and a message to the collectors.
namespace ZARVO_API CDBStaticInfoInterfaceMgr {

void initstaticDBMngr(); // loads the settings files; later calls load changes

inline u32 getLogicIdByResIDTypeID(const std::string& resId, long resTypeId, long& logicId) {
    return CLogicIdInfo::getInstance().getLogicIdByResID(resId, resTypeId, logicId);
}
inline void deleteResIdfromMap(const std::list<StResIDTypeIDInfo>& resources) {
    CLogicIdInfo::getInstance().deleteResIdFromLogicMap(resources);
}

Result ExecuteUpdateIndex(dao::CSqlSession&); // rc::IndexFailed: this failed for at least one of the tables
// The sample size is for databases that estimate statistics; it isn't needed here.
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
