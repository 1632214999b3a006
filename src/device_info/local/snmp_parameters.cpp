#include "device_info/local/json_fields.h"
#include "device_info/local/local_lookups.h"
#include "device_info/local/rest.h"
#include "pm_common/failure.h"
#include "pm_common/inventory.h"
#include "pm_common/texts.h"
#include "snmp/values.h"

#include <vector>

namespace {

// Communities and pass phrases remain encrypted, as in the inventory, and are not logged.
const JsonField<stDevSNMPPara> kFields[] = {
    {"version", &stDevSNMPPara::iVersion, "devSnmpParaFromRest.iVersion:"},
    {"getCommunity", &stDevSNMPPara::strGetCommunity, nullptr},
    {"setCommunity", &stDevSNMPPara::strSetCommunity, nullptr},
    {"port", &stDevSNMPPara::iPortNum, "devSnmpParaFromRest.iPortNum:"},
    {"statusPollInterval", &stDevSNMPPara::iStatPollInterval, "devSnmpParaFromRest.iStatPollInterval:"},
    {"confPollInterval", &stDevSNMPPara::iConfPollInterval, "devSnmpParaFromRest.iConfPollInterval:"},
    {"timeout", &stDevSNMPPara::usTimeout, "devSnmpParaFromRest.usTimeout:"},
    {"retries", &stDevSNMPPara::usRetries, "devSnmpParaFromRest.usRetries:"},
    {"useGetBulk", &stDevSNMPPara::usGetBulkFlag, "devSnmpParaFromRest.usGetBulkFlag:"},
    {"minRepeat", &stDevSNMPPara::usNonRepeatCnt, "devSnmpParaFromRest.usNonRepeatCnt:"},
    {"maxRepeat", &stDevSNMPPara::usMaxRepeatCnt, "devSnmpParaFromRest.usMaxRepeatCnt:"},
    {"devUserName", &stDevSNMPPara::strUserName, "devSnmpParaFromRest.strUserName:"},
    {"contextName", &stDevSNMPPara::strContextName, "devSnmpParaFromRest.strContextName:"},
    {"contextId", &stDevSNMPPara::strContextID, "devSnmpParaFromRest.strContextID:"},
    {"authProtocal", &stDevSNMPPara::usAuthProtocal, "devSnmpParaFromRest.usAuthProtocal:"},
    {"authPwd", &stDevSNMPPara::strAuthPwd, nullptr},
    {"privProtocal", &stDevSNMPPara::usPrivProto, "devSnmpParaFromRest.usPrivProto:"},
    {"privPwd", &stDevSNMPPara::strPrivPwd, nullptr},
    {"location", &stDevSNMPPara::location, "devSnmpParaFromRest.location:"},
    {"engineId", &stDevSNMPPara::engineId, "devSnmpParaFromRest.engineId:"},
};

Json::Value requestFor(const std::vector<std::string>& nativeIds) {
    Json::Value request;
    for (const std::string& nativeId : nativeIds) request["nativeIds"].append(nativeId);
    request["limit"] = kPageLimit;
    request["contentSelector"].append("nativeId");
    for (const auto& field : kFields) request["contentSelector"].append(field.key);
    for (const int version : {0, 1, 2, 3, 4}) request["versions"].append(version);
    request["marker"] = "";
    return request;
}

void ParseSnmpParaRespFromRest(const Json::Value& answer, std::list<stDevSNMPPara>& paras) {
    LogProcess::Info("******recieved the jRsp from Inventory. ");
    if (answer.isNull())
        LogProcess::Warn("Parse the strRspBody to rspSnmpPara is nullValue.");
    else
        LogProcess::Info("Parse the strRspBody to rspSnmpPara success.");
    if (answer.isObject() && answer["objList"].isArray())
        for (const Json::Value& object : answer["objList"]) {
            if (!object.isObject()) continue;
            stDevSNMPPara& para = paras.emplace_back();
            const std::string id = CPMSCommonFunctions::convertMEToNEID(jsonField<std::string>(object, "nativeId"));
            para.id = leadingNumber(id.c_str());
            LogProcess::Info("devSnmpParaFromRest.id:" + std::to_string(para.id));
            readFields(object, kFields, para, LogProcess::Debug);
        }
    LogProcess::Info("the Dev Para count get from Zarvo is " + std::to_string(paras.size()));
}

u32 PerformAndGetSnmpParaUrl(const std::vector<std::string>& nativeIds, std::list<stDevSNMPPara>& paras) {
    Json::Value answer;
    const int code = CPMSCommonFunctions::sendUrlbyIR("POST", "/rest/resource/v2/nes/devsnmpparams/action/batch-query",
                                                      answer, requestFor(nativeIds), kRestSeconds);
    if (code != 0)
        return failure(u32(code), "Call Function return Error:CPMSCommonFunctions::sendUrlbyIR(\"POST\", url, "
                                  "jsonRspBody, outputJson, true)\"[sendUrlbyIR] failed to sendJsonMessage.\"");
    ParseSnmpParaRespFromRest(answer, paras);
    return rc::Ok;
}

u32 GetDevSnmpParaFromZarvo(const std::list<u32>& devIds, std::list<stDevSNMPPara>& paras) {
    LogProcess::Warn("devIdLst size is:" + std::to_string(devIds.size()));
    for (auto next = devIds.begin(); next != devIds.end();) {
        std::vector<std::string> pack;
        for (; next != devIds.end() && pack.size() < kRestPack; ++next) pack.push_back(ConvertNeIdToNativeId(*next));
        if (const u32 code = PerformAndGetSnmpParaUrl(pack, paras))
            return failure(code, "[PerformAndGetSnmpParaUrl] failed to parse snmp para info which gets from Zarvo.");
    }
    return rc::Ok;
}

} // namespace

// Returns no engine ids: those in the inventory may be old, and the SNMPv3 registration discovers them.
u32 CGrxCommonInterfaces::getDevSNMPPara(const std::list<u32>& devIds, std::list<stDevSNMPPara>& paras) {
    const u32 code = GetDevSnmpParaFromZarvo(devIds, paras);
    for (stDevSNMPPara& para : paras) {
        LogProcess::Info("The device id is " + std::to_string(para.id) + ", the engine id is " +
                         printable(para.engineId));
        para.engineId.clear();
    }
    if (code == rc::Ok && !paras.empty()) return rc::Ok;
    return failure(rc::NoSnmpParameters, "Could not get device SNMP parameters");
}
