#pragma once

#include "common/result_codes.h"
#include "zarvo_sdk/export.h"

#include <cstdint>
#include <string>
#include <string_view>

// Functions without a section read the loaded .cfg and .res files, those with a section the table PMS_CONFIG. The
// default is returned if the key is missing or empty, and if the settings can't be read.

namespace ZARVO_API CPMSCommonFunctions {
std::string getKwtsConfigValue(std::string_view key, std::string_view dflt);
int getKwtsConfigIntValue(std::string_view key, int dflt);
std::string getKwtsConfigValueFromDB(std::string_view section, std::string_view key, std::string_view dflt);
int getKwtsConfigIntValueFromDB(std::string_view section, std::string_view key, int dflt);
uint32_t SetKwtsConfigValue(std::string_view section, std::string_view key, const std::string& value,
                            std::string_view scope);           // the scope is always "PUBLIC" and isn't stored
int readResourceFile(std::string_view key, std::string& text); // non-zero: no such label
} // namespace CPMSCommonFunctions

namespace ZARVO_API FrameUtil {
int GetUserCfgInfo(const std::string& section, const std::string& key, std::string& value); // non-zero: no value
}

ZARVO_API std::string ZarvoGetResString(const char* key); // the label; empty when absent

class ZARVO_API CResourceFileManager {
public:
    static CResourceFileManager* getInstance();
    bool addResourceFile(const std::string& path); // false: not readable, nothing changed
};

// Information about the installation; each is a setting in section "PM".
struct ZARVO_API CQorvaneSNMPInterface {
    static CQorvaneSNMPInterface* getInstance();
    int checkTCAConnection(); // "QORVANE_TCA_STATUS"; 1: not connected
};
struct ZARVO_API CQDVSVersionMgr {
    static CQDVSVersionMgr* getInstance();
    std::string getCurrEmsVer(); // "EMS_VERSION"
};
namespace ZARVO_API ZARVOCommonUtils {
std::string hostipaddr(); // "HOST_IP"; determined and stored by the first call
}
