#include "rest_client/rest_client.h"

#include "rest_client/pm_http_proxy.h"
#include "tracelog/tracelog.h"

namespace {

// With entry and exit in the trace, under the name of the exported function.
template <class Request, class Response> int traced(int (&operation)(const Request&, Response&, int),
                                                    const Request& request, Response& response, int timeout,
                                                    const LocationInfo& place = std::source_location::current()) {
    const _TraceFunction trace(place);
    return operation(request, response, timeout);
}

} // namespace

int httpProxyCreateInstance(const CreateInstancesReq& request, InstancesRsp& response, int timeout) {
    return traced(PMHTTPProxy::createInstance, request, response, timeout);
}

int httpProxyDeleteInstance(const DeleteInstancesReq& request, InstancesRsp& response, int timeout) {
    return traced(PMHTTPProxy::deleteInstance, request, response, timeout);
}

int httpProxyUpdateInstanceStatus(const UpdateInstancesStatusReq& request, InstancesRsp& response, int timeout) {
    return traced(PMHTTPProxy::updateInstanceStatus, request, response, timeout);
}

int httpProxyUpdateInstance(const UpdateInstancesReq& request, UpdateInstancesRsp& response, const int& timeout) {
    return traced(PMHTTPProxy::updateInstance, request, response, timeout);
}

int httpProxyDeleteDevice(const DeleteDeviceReq& request, DeleteDeviceRsp& response, int timeout) {
    return traced(PMHTTPProxy::deleteDevice, request, response, timeout);
}

int httpProxyUpdateResInfo(const UpdateResInfoReq& request, UpdateResInfoRsp& response, int timeout) {
    return traced(PMHTTPProxy::updateResInfo, request, response, timeout);
}

int httpProxyUpdateDevInfo(const UpdateDevInfoReq& request, UpdateDevInfoRsp& response, int timeout) {
    return traced(PMHTTPProxy::updateDevInfo, request, response, timeout);
}

int httpProxySynchAll(const SynchAllReq& request, SynchAllRsp& response, int timeout) {
    return traced(PMHTTPProxy::synchAll, request, response, timeout);
}

int httpProxyEmsVersionSync(const StEmsVersionSyncReq& request, StEmsVersionSyncResp& response, int timeout) {
    return traced(PMHTTPProxy::emsVersionSync, request, response, timeout);
}

int httpProxyEmsSyncData(const StSyncStaticDataReq& request, StSyncStaticDataResp& response, int timeout) {
    return traced(PMHTTPProxy::emsSyncData, request, response, timeout);
}

int httpProxySendCollectData(const StIndiDataReq& request, StIndiDataResp& response, int timeout) {
    return traced(PMHTTPProxy::sendCollectData, request, response, timeout);
}

int httpProxySyncOSSResInfo(const StSyncOSSResInfoReq& request, StSyncOSSResInfoRsp& response, int timeout) {
    return traced(PMHTTPProxy::syncOSSResInfo, request, response, timeout);
}

int httpProxyGetSyncNE(const GetSyncNEReq& request, GetSyncNERsp& response, int timeout) {
    return traced(PMHTTPProxy::getSyncNE, request, response, timeout);
}

int httpProxyRollBackInstances(const QDVSRollBackReq& request, QDVSRollBackRes& response, int timeout) {
    return traced(PMHTTPProxy::rollBackInstances, request, response, timeout);
}

int httpProxyGetQueryData(const stQDVSHistoryDataReq& request, stQDVSHistoryDataRsp& response, int timeout) {
    return traced(PMHTTPProxy::historydata, request, response, timeout);
}

int httpProxyGetResourceStat(const GetResourceCountReq& request, GetResourceCountRsp& response, int timeout) {
    return traced(PMHTTPProxy::getResourceStat, request, response, timeout);
}

int httpProxyfetchQdvsRSAKey(const std::string& request, stQdvsRsaKeyFetchRsp& response, int timeout) {
    return PMHTTPProxy::fetchQdvsRSAKey(request, response, timeout);
}

int httpProxyGetBatchDeviceInfoByNEId(const std::list<unsigned int>& neIds, std::list<PMSSysDeviceInfo>& devices) {
    return PMHTTPProxy::getBatchDeviceInfoByNEId(neIds, devices);
}
