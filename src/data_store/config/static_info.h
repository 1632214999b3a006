#pragma once

#include "data_store/resources/logic_ids.h"
#include "dbgate/dbgate.h"
#include <list>
#include <map>
#include <string>

// What the static configuration says. The queries stand in the other files of this folder; here is what they share, and
// the upkeep of the configuration's tables.
namespace ZARVO_API CDBStaticInfoInterfaceMgr {

void initstaticDBMngr();                      // registers the settings files, once
std::map<u32, std::string> getResTypeNames(); // of all resource types; read once

u32 getDestActivInfobyResTypeID(u32 resTypeId, int& value);
void deleteResIdfromMap(const std::list<StResIDTypeIDInfo>&);

u32 ExecuteUpdateIndex(dao::CSqlSession&); // rc::IndexFailed: at least one of the tables
u32 getTableIndexes(const std::string& table, const std::string& database, dao::CSqlSession&,
                    std::list<std::string>& indexes);
u32 ExecuteUpdateStatistic(const std::string& table, dao::CSqlSession&, const std::string& database,
                           const std::string& sample);

void sendASyncMsgToCollector(const char* data, u16 command, u16 procId, long length);

} // namespace CDBStaticInfoInterfaceMgr

using CDBStaticInfoInterfaceMgr::deleteResIdfromMap;
using CDBStaticInfoInterfaceMgr::ExecuteUpdateIndex;
using CDBStaticInfoInterfaceMgr::ExecuteUpdateStatistic;
using CDBStaticInfoInterfaceMgr::getDestActivInfobyResTypeID;
