#pragma once

#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"
#include <string>

struct _stFTPParam { // where other systems fetch files
    int nFtpType = 0, nPort = 0;
    std::string strConfigName, strUserName;
    std::string strPassword; // as returned by the configuration service
    std::string strHomeDir, strServerIP;
};

namespace ZARVO_API CxFtpConfig {
u32 GetFTPConfig(_stFTPParam&, const std::string& purpose); // the purpose is ignored
u32 getThirdFtpInfo(const std::string& configName, _stFTPParam&);
} // namespace CxFtpConfig
