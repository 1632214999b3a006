#pragma once

#include "zarvo_sdk/export.h"

#include <cstdint>
#include <list>
#include <map>
#include <set>
#include <string>
#include <vector>

struct StructTreeNodeInfo;

// The capabilities of device types and indicator groups. Each process reads them once. After that, queries don't use
// the database.

class ZARVO_API CSnmpTypeMap { // 2: SNMP over the NE channel; 1: direct, also if there is no matching row
public:
    static CSnmpTypeMap* getInstance();
    int getCollectionMethod(uint16_t devType) const; // 2 if any row of the type says so
    int getCollectionMethod(uint16_t devType, const std::string& detailVersion, uint32_t indiGroupId) const;
};

class ZARVO_API CBitsConfigInterface { // clock measurements
public:
    static CBitsConfigInterface* getInstance();
    int getBITSType(uint32_t indiGroupId) const;        // 0 normal, 1 TIE, 2 TOFF, 3 and 4 MTIE
    bool isCreateBITSTable(uint32_t indiGroupId) const; // getBITSType != 0
};

struct structDevTypeIdVersionkey {
    uint16_t devTypeId = 0;
    uint16_t versionId = 0;
    uint32_t indiGroupId = 0;
    uint32_t granularity = 0;
};
struct structNoTrapKey {
    uint16_t devTypeId = 0;
    std::string version;
};
struct structBulkDevTypeAttr {
    int collectorType = 0;
    uint32_t devGranularity = 0;
    int taskType = 0, attrCode = 0, thirdValue = 0;
    uint32_t transferInterval = 0; // minutes
    uint32_t hostObjTypeId = 0;
};

class ZARVO_API CBulkDevAttributeMap {
public:
    static CBulkDevAttributeMap* getInstance();
    // Null: no row matches. A 0 in the key or in a row matches anything. If several rows match, the most specific one
    // is used.
    const structBulkDevTypeAttr* getBulkDevTypeAttribute(const structDevTypeIdVersionkey&,
                                                         const std::string& detailVersion) const;
    int getProtocolTypeByDeviceTypeId(uint16_t devTypeId,
                                      const std::string& detailVersion) const; // 0 none, 3 SFTP, otherwise FTP
    int getRenameSupportByDeviceTypeId(const structNoTrapKey&) const;          // 1: the device renames its uploads
};

struct StBulkVersion {
    std::string pattern;
    std::string priority;
    std::map<uint32_t, uint32_t> groupMethods;
};
class ZARVO_API CBulkStaticInfoMgr { // which groups a device collects in bulk
public:
    static CBulkStaticInfoMgr* getInstance();
    int LoadBulkStatInfo();                                                 // for outside callers: 0
    const std::map<std::string, std::vector<StBulkVersion>>& types() const; // key: device type id in decimal
};

// For outside callers: columns that are missing in tables from before an upgrade. There are usually none.
class ZARVO_API CUpgradeImpactedConf {
public:
    static CUpgradeImpactedConf* getInstance();
    void getImpactedColumnLst(uint32_t indiGroupId, std::list<std::string>& columns) const;
};

namespace ZARVO_API CPMSCommonFunctions {
bool IsSLAIndicatorGroup(int groupType);
uint32_t getGranualityForPTN(uint32_t granularity); // below 1440: 15; otherwise 1440
} // namespace CPMSCommonFunctions

// Everything is deployed, so there is no restriction.
struct CDeployedSvrResTypeIDFilter {
    std::set<int> getResourceTypeIDsStrBySvcType() { return {}; }
    std::string getStringFromSet_Int(const std::set<int>&) { return {}; }
    int getOneTreeByLeafNodes(std::list<StructTreeNodeInfo>&) { return 0; }
};
template <class T> struct CDeployedSvrFilterGeneralFactory {
    static T* getInstance() {
        static T one;
        return &one;
    }
};
