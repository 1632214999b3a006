#pragma once

#include "rest_client/json_transfer.h"
#include "rest_client/pm_http_cmd.h"
#include "rest_client/records.h"

#include <list>

// The operations of QDVS, and queries on the platform's inventory. Everything runs on the caller's thread.
namespace PMHTTPProxy {

template <class Request, class Response> int ask(const Request& request, Response& response, int timeout) {
    Json::Value document, reply;
    JsonTransferImpl::getInstance().transfer(request, document);
    if (const int code = PMHTTPCmd::Instance().sendJsonMessage(request.operType, document, reply, timeout); code != 0) {
        response.retCode = code;
        return 1;
    }
    JsonTransferImpl::getInstance().transfer(reply, response);
    return 0;
}

int createInstance(const CreateInstancesReq& request, InstancesRsp& response, int timeout);
int historydata(const stQDVSHistoryDataReq& request, stQDVSHistoryDataRsp& response, int timeout);
inline constexpr auto& updateInstanceStatus = ask<UpdateInstancesStatusReq, InstancesRsp>;
inline constexpr auto& deleteInstance = ask<DeleteInstancesReq, InstancesRsp>;
inline constexpr auto& updateInstance = ask<UpdateInstancesReq, UpdateInstancesRsp>;
inline constexpr auto& deleteDevice = ask<DeleteDeviceReq, DeleteDeviceRsp>;
inline constexpr auto& updateDevInfo = ask<UpdateDevInfoReq, UpdateDevInfoRsp>;
inline constexpr auto& updateResInfo = ask<UpdateResInfoReq, UpdateResInfoRsp>;
inline constexpr auto& synchAll = ask<SynchAllReq, SynchAllRsp>;
inline constexpr auto& emsVersionSync = ask<StEmsVersionSyncReq, StEmsVersionSyncResp>;
inline constexpr auto& emsSyncData = ask<StSyncStaticDataReq, StSyncStaticDataResp>;
inline constexpr auto& sendCollectData = ask<StIndiDataReq, StIndiDataResp>;
inline constexpr auto& syncOSSResInfo = ask<StSyncOSSResInfoReq, StSyncOSSResInfoRsp>;
inline constexpr auto& getSyncNE = ask<GetSyncNEReq, GetSyncNERsp>;
inline constexpr auto& rollBackInstances = ask<QDVSRollBackReq, QDVSRollBackRes>;
inline constexpr auto& getResourceStat = ask<GetResourceCountReq, GetResourceCountRsp>;

// The other functions return 0, or the reason why there was no answer; then the output is unchanged.
int fetchQdvsRSAKey(const std::string& request, stQdvsRsaKeyFetchRsp& response, int timeout);

// How to reach devices. QDVS defines the text of the request.
int getSNMPParaTS(const std::string& request, uint32_t& timestamp, int timeout); // 0 if the answer has none
int getSNMPPara(const std::string& request, std::vector<StDevSnmpParams>& devices, int timeout);
int getTelnetPara(const std::string& request, std::vector<StDevTelnetParams>& devices, int timeout);
// Appends the changed SNMP parameters, oldest first. `latest` is the time stamp of the last notification of any type.
int getSNMPParaChange(const std::string& request, std::vector<StSnmpParaChange>& changes, int timeout,
                      uint32_t& latest);

// Appends devices of the inventory; queries up to 200 ids at a time.
int getBatchDeviceInfoByNEId(const std::list<unsigned int>& neIds, std::list<PMSSysDeviceInfo>& devices);
int buildLogicIdCondition(const Json::Value& logicIds, std::list<PMSSysDeviceInfo>& devices);
int getDeviceInfoByFilter(const std::string& url, std::list<PMSSysDeviceInfo>& devices, int timeout);

} // namespace PMHTTPProxy
