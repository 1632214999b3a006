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

// Lookups in the device inventory.
// One device: 0 with the output filled, or 0x39000109, also when the device is known but the value is empty.
// Many: known devices are added, unknown ones left out, 0 unless the database failed.
// On a remote collector the device tables are empty and these calls find nothing.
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
    static int GetDevVersionNameByDevID(uint32_t, std::string& versionName); // of the device type's version
    static int GetDevVersionByDevID(uint32_t, std::string& detailVersion);   // of the software it runs
    static int GetZoneInfo(uint32_t, CZoneInfo&); // a device without a zone of its own: the server's
    // many
    static int GetDevIPByDevID(const std::list<uint32_t>&, std::map<uint32_t, std::string>&);
    static int GetDevNameMapByDevID(const std::list<uint32_t>&,
                                    std::map<uint32_t, std::string>&); // none known: 0x39000109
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
    // "NE=12" and 12; no query
    static int AdpFDN2DevID(const std::string& fdn, uint32_t& devId); // also "NE=12,PORT=3"
    static int AdpDevID2FDN(uint32_t devId, std::string& fdn);
};

class ZARVO_API ZarvoCommonDBUtility {
public:
    static ZarvoCommonDBUtility* Instance();
    static int GetAdminID(); // setting "PM"/"ADMIN_USER_ID", 1
    // 1: success. The asked devices that the user manages: the administrator all, others what the rights table grants.
    static int ZarvoGetMngDevice(int userId, const std::set<uint32_t>& asked, std::list<uint32_t>& allowed);
};

namespace ZARVO_API CPMSCommonFunctions {
void FillZarvoCommonDBUtilityLogInfo(ZarvoLogInfo*, uint32_t command, uint32_t headerWord, uint32_t userId);
}
