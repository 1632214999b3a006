#pragma once

// How to reach devices, in the form that QDVS returns, and the login session of the element-management platform.
// Members have the names of their JSON keys.

#include <cstdint>
#include <string>
#include <vector>

struct ProtectedText { // a password; it is encrypted as soon as it is read
    std::string stored;
};

struct StSnmpParaRec {
    int32_t Version = 0;
    std::string GetCommunity, SetCommunity;
    int32_t Port = 0, StatusPollInterval = 0, ConfPollInterval = 0, Timeout = 0, Retries = 0;
    int32_t UseGetBulk = 0, MaxRepeat = 0, MinRepeat = 0;
    std::string DevstrUserName, ContextName, ContextID, EngineID;
    int32_t AuthProto = 0;
    ProtectedText AuthPwd;
    int32_t PrivProto = 0;
    ProtectedText PrivPwd;
    std::string Location;
};

struct StTelnetParaRec {
    int32_t AuthMode = 0, IsEnable = 0;
    ProtectedText LoginPwd;
    int32_t LoginTimeout = 0;
    std::string LoginUser;
    int32_t Port = 0, PrivilegeLevel = 0;
    ProtectedText PrivilegePwd;
    int32_t ProctocolType = 0, ProtocolVersion = 0, ResponseTimeout = 0;
    std::string UsePrivateKey;
    ProtectedText UsePrivateKeyPwd;
};

// The actual parameters are JSON text in "value".
struct StSnmpCredParams {
    std::string protocol, auth_name, encryption, usedby;
    std::vector<StSnmpParaRec> snmpParaList;
};
struct StTelnetCredParams {
    std::string protocol, auth_name, encryption, usedby;
    StTelnetParaRec telnetPara;
};

struct StDevSnmpParams {
    int32_t neid = 0;
    StSnmpCredParams params;
};
struct StDevTelnetParams {
    int32_t neid = 0;
    StTelnetCredParams params;
};

struct StParaChangeKey {
    int32_t neid = 0;
    std::string protocol, auth_name;
};
struct StParaChangeParams {
    std::string protocol, auth_name, encryption, usedby, value;
    std::vector<StSnmpParaRec> snmpParaList; // from `value`
};
struct StParaChangeValue {
    int32_t neid = 0;
    StParaChangeParams params;
};
struct StSnmpParaChange { // a notification of changed SNMP parameters
    uint32_t timestamp = 0;
    std::string operation, module, key, value;
    StParaChangeKey keyInfo;     // from `key`
    StParaChangeValue valueInfo; // from `value`
};

struct StLoginSessionInfo {
    std::string roaRand, accessSession;
};
