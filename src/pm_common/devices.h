#pragma once

#include "zarvo_sdk/export.h"

#include <cstdint>
#include <list>
#include <map>
#include <set>
#include <string>

class CZoneInfo;
struct DevTypeInfo;
struct stDevProperty;
struct ZarvoLogInfo;

// Queries on the device inventory.
// For one device: 0 and a result, or rc::NoRows, also if the device is known but the value is empty.
// For several devices: known devices are added and unknown ones skipped; 0 unless the database fails.
// On a remote collector, the device tables are empty, so these functions find nothing.
class ZARVO_API CDeviceAdapterInterfaces {
public:
    // one device
    static int GetDevIPByDevID(uint32_t, std::string& ip);
    static int GetDevMacByDevID(uint32_t, std::string& mac);
    static int GetDevNameByDevID(uint32_t, std::string& name);
    static int GetDevProtocolByDevID(uint32_t, uint16_t& protocol);
    static int GetDevTypeIDByDevID(uint32_t, uint16_t& typeId);
    static int GetDevTypeNameByDevID(uint32_t, std::string& typeName);
    static int GetDevTypeInfoByDevID(uint32_t, DevTypeInfo&);
    static int GetDevVersionIdByDevID(uint32_t, int& versionId);
    static int GetDevVersionNameByDevID(uint32_t, std::string& versionName); // version name of the device type
    static int GetDevVersionByDevID(uint32_t, std::string& detailVersion);   // version of its software
    static int GetZoneInfo(uint32_t, CZoneInfo&); // the server's zone, if the device has none
    // several devices
    static int GetDevIPByDevID(const std::list<uint32_t>&, std::map<uint32_t, std::string>&);
    static int GetDevNameMapByDevID(const std::list<uint32_t>&,
                                    std::map<uint32_t, std::string>&); // rc::NoRows if none is known
    static int GetZoneInfo(const std::list<uint32_t>&, std::map<uint32_t, CZoneInfo>&);
    static int GetDevProperty(const std::list<uint32_t>&, std::list<stDevProperty>&);
    static int GetBaseDev(const std::list<uint32_t>&, std::map<uint32_t, stDevProperty>&);
    static int GetDevTypeInfoAndVersionByDevIDLst(const std::list<uint32_t>&, std::map<uint32_t, DevTypeInfo>&,
                                                  std::map<uint32_t, std::string>& detailVersions);
    // by type
    static int GetDevTypeInfoByDevTypeID(uint16_t, DevTypeInfo&);
    static int GetDevTypeInfoByDevTypeIDAndDevVersionID(uint16_t, int versionId, std::list<DevTypeInfo>&);
    static int GetDevIDByDevTypeID(const std::list<uint16_t>&, std::list<uint32_t>&);
    static int GetDevIDByDevTypeIDAndDevVersionID(uint32_t, uint32_t, std::list<uint32_t>&);
    // Converts between "NE=12" and 12, without a query.
    static int AdpFDN2DevID(const std::string& fdn, uint32_t& devId); // also accepts "NE=12,PORT=3"
    static int AdpDevID2FDN(uint32_t devId, std::string& fdn);
};

class ZARVO_API ZarvoCommonDBUtility {
public:
    static ZarvoCommonDBUtility* Instance();
    static int GetAdminID(); // setting "PM"/"ADMIN_USER_ID", 1
    // 1: success. Returns those of the requested devices that the user may manage: for administrators all of them, for
    // others those in the rights table.
    static int ZarvoGetMngDevice(int userId, const std::set<uint32_t>& asked, std::list<uint32_t>& allowed);
};

namespace ZARVO_API CPMSCommonFunctions {
void FillZarvoCommonDBUtilityLogInfo(ZarvoLogInfo*, uint32_t command, uint32_t headerWord, uint32_t userId);
}
