/*
 * Reads NE manager data, NE lists, MIB OID details and device type mappings from the database
 * through named statements, whose rows are handed to callbacks that fill the caller's objects. NE
 * manager data goes through a cache, and of several fitting rows the one with the highest priority
 * is chosen. The other methods query on each call. Results are reported as rc codes.
 */
#include "snmp_collector/collections/CSnmpCollDBEngine.h"

#include "data_store/query.h"
#include "pm_common/version_matching.h"
#include "snmp_collector/SnmpCollAppMgr.h"

using enum Say;

CSnmpCollDBEngine& CSnmpCollDBEngine::getInstance() {
    static CSnmpCollDBEngine instance;
    return instance;
}

u32 CSnmpCollDBEngine::getINeMgrInfoByIndiGrpID(u32 indiGroupId, const _stDevVersion& device,
                                                std::shared_ptr<const StNeMgrInfo>& info) {
    // The key must contain each input that getNeMgrInfoFromDB() uses. If it lacked one, devices
    // that differ only in that value would share a cached answer.
    const Key key(indiGroupId, device.usDevTypeID, device.nDevVersionID, device.strDevDetailVersion);
    const u32 code =
        m_neMgrInfo.get(key, info, [&](StNeMgrInfo& fresh) { return getNeMgrInfoFromDB(indiGroupId, device, fresh); });
    if (code != rc::Ok) LogProcess::Warn("Failed to get the NE MGr Details from the DB");
    return code;
}

u32 CSnmpCollDBEngine::getNeMgrInfoFromDB(u32 indiGroupId, const _stDevVersion& device, StNeMgrInfo& info) {
    // Rows must have a priority above 0 and above the best so far, so on a tie the earlier row
    // wins: of 2, 5 and 5 the second is taken.
    int best = 0;
    const u32 code =
        query("CSnmpCollDBEngineDAO::getNeMgrInfoFromDB__WrapSql",
              {{"in_stDevVer_usDevTypeID", device.usDevTypeID}, {"uIndiGroupID", indiGroupId}},
              [&](std::string versionIds, std::string pattern, int priority, u32 first, u32 second, u32 neGroupId,
                  std::string periods, std::string extra) {
                  if (priority <= best || !CVersionMatching::isIndiVersionMatching(
                                              device.strDevDetailVersion, device.nDevVersionID, versionIds, pattern))
                      return;
                  best = priority;
                  info.uFirstValue = first;
                  info.uSecondValue = second;
                  info.uNeIndiGroupID = neGroupId;
                  // Empty texts do not replace those of an earlier fitting row. If a row of
                  // priority 1 has periods and a later one of priority 3 has none, the numbers
                  // come from the latter and the periods from the former.
                  if (!periods.empty()) info.strPeriodList = std::move(periods);
                  if (!extra.empty()) info.strExtraText = std::move(extra);
              },
              {.failed = {rc::QueryFailed, Error, "Fail to get NeMgr info from DB."}, .empty = {rc::NoRows}});
    // The query can succeed although no row fits the device version; best is then still 0 and the
    // result is rc::NoRows.
    if (code == rc::Ok && best > 0) return rc::Ok;
    if (code == rc::QueryFailed) return code;
    LogProcess::Warn("Device indicator info not found");
    return rc::NoRows;
}

u32 CSnmpCollDBEngine::getAllNEList(std::list<u32>& devIds) {
    // Appends to the list without clearing it.
    return query("CSnmpCollDBEngineDAO::getAllNEList__WrapSql",
                 {{"g_nSnmpColProcHandle", g_nSnmpColProcHandle.load()}, {"ulProcessID", kSnmpCollectorProcess}},
                 [&](u32 devId) { devIds.push_back(devId); });
}

u32 CSnmpCollDBEngine::getNElstFromDBByColType(std::list<u32>& devIds, u32 collectionType) {
    // Types 0 and 1 use the first statement and higher ones the second, with the same parameters.
    // The ids are appended to the list.
    const bool ofThisCollector = collectionType <= 1;
    return query(ofThisCollector ? "CSnmpCollDBEngineDAO::getNElstFromDBByColType__WrapSql"
                                 : "CSnmpCollDBEngineDAO::getNElstFromDBByColType__WrapSql1",
                 {{"g_nSnmpColProcHandle", g_nSnmpColProcHandle.load()}, {"iColType", collectionType}},
                 [&](u32 devId) { devIds.push_back(devId); },
                 {.failed = {rc::StatementFailed, Error, "Fail to get NE List from DB by collection type."},
                  .empty = {rc::NoRows}});
}

u32 CSnmpCollDBEngine::getMibOIDInfoFromDB(const std::string& oid, MibOIDInfo& info) {
    // In "1.3.6.1.[2]", only the column is known.
    const auto open = oid.find('[');
    const std::string prefix = open == oid.npos ? "" : open == 0 ? oid : oid.substr(0, open - 1);
    return query("CSnmpCollDBEngineDAO::getMibOIDInfoFromDB__WrapSql",
                 {{"sqlseg_varStringOid", prefix}, {"sqlseg_varStringOid1", oid}},
                 [&](std::string text, int value) {
                     info.strMibInfo = std::move(text);
                     info.strRequestOid = oid;
                     info.nMibValue = value;
                 },
                 {.failed = {rc::StatementFailed, Error, "Fail to get mib oid info from DB."},
                  .empty = {rc::NoRows, Warn, "getMibOIDInfoFromDB, nRowCount is zero"}});
}

u32 CSnmpCollDBEngine::getMxUDevTypeMap(std::map<u16, u16>& types) {
    // If a type occurs in several rows, the last one wins. Entries that were already in the map
    // stay unless a row replaces them.
    return query("CSnmpCollDBEngineDAO::getMxUDevTypeMap__WrapSql", dao::no_param,
                 [&](u16 mxuType, u16 type) { types[mxuType] = type; });
}
