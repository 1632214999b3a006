#pragma once

#include "common/cache.h"
#include "common/indicator_records.h"

#include <list>
#include <map>
#include <string>
#include <tuple>

struct StNeMgrInfo { // information about an indicator group from the NE manager of a device type
    u32 uFirstValue = 0, uSecondValue = 0;
    u32 uNeIndiGroupID = 0;    // the NE manager's id of the group
    std::string strPeriodList; // supported periods
    std::string strExtraText;
};

struct MibOIDInfo { // an operand that formulas may use
    std::string strMibInfo, strRequestOid, strOid;
    int nMibValue = 0;
};

// Queries of the collector on the configuration database.
class CSnmpCollDBEngine {
public:
    static CSnmpCollDBEngine& getInstance();

    u32 getINeMgrInfoByIndiGrpID(u32 indiGroupId, const _stDevVersion&, std::shared_ptr<const StNeMgrInfo>&); // cached
    static u32 getNeMgrInfoFromDB(u32 indiGroupId, const _stDevVersion&, StNeMgrInfo&);

    static u32 getAllNEList(std::list<u32>& devIds); // those with collections of this collector
    // collectionType 0 or 1: NEs of this collector with such collections; otherwise NEs of all collectors.
    static u32 getNElstFromDBByColType(std::list<u32>& devIds, u32 collectionType);
    static u32 getMibOIDInfoFromDB(const std::string& oid, MibOIDInfo&);
    static u32 getMxUDevTypeMap(std::map<u16, u16>&);

private:
    using Key = std::tuple<u32, u16, int, std::string>; // group, device type, version, detailed version
    Cache<Key, StNeMgrInfo> m_neMgrInfo;
};
