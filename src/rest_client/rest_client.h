#pragma once

#include "rest_client/records.h"
#include "zarvo_sdk/export.h"

#include <list>

// The remote network PM system QDVS, with a function for each of its operations. The comment after each function is the
// `operType` of its request.
//
// 0: there was an answer, and its `retCode` has the result. Values that are missing in the answer are not changed, so
// set `retCode` to a failure beforehand. 1: there was no answer; `retCode` has the reason. The time-out is in seconds.
// The collectors only send collected data (12); everything else is for outside callers.
ZARVO_API int httpProxyCreateInstance(const CreateInstancesReq&, InstancesRsp&, int timeout);              // 1
ZARVO_API int httpProxyDeleteInstance(const DeleteInstancesReq&, InstancesRsp&, int timeout);              // 2
ZARVO_API int httpProxyUpdateInstanceStatus(const UpdateInstancesStatusReq&, InstancesRsp&, int timeout);  // 3
ZARVO_API int httpProxyUpdateInstance(const UpdateInstancesReq&, UpdateInstancesRsp&, const int& timeout); // 5
ZARVO_API int httpProxyDeleteDevice(const DeleteDeviceReq&, DeleteDeviceRsp&, int timeout);                // 6
ZARVO_API int httpProxyUpdateResInfo(const UpdateResInfoReq&, UpdateResInfoRsp&, int timeout);             // 7
ZARVO_API int httpProxyUpdateDevInfo(const UpdateDevInfoReq&, UpdateDevInfoRsp&, int timeout);             // 8
ZARVO_API int httpProxySynchAll(const SynchAllReq&, SynchAllRsp&, int timeout);                            // 9
ZARVO_API int httpProxyEmsVersionSync(const StEmsVersionSyncReq&, StEmsVersionSyncResp&, int timeout);     // 10
ZARVO_API int httpProxyEmsSyncData(const StSyncStaticDataReq&, StSyncStaticDataResp&, int timeout);        // 11
ZARVO_API int httpProxySendCollectData(const StIndiDataReq&, StIndiDataResp&, int timeout);                // 12
ZARVO_API int httpProxySyncOSSResInfo(const StSyncOSSResInfoReq&, StSyncOSSResInfoRsp&, int timeout);      // 13
ZARVO_API int httpProxyGetSyncNE(const GetSyncNEReq&, GetSyncNERsp&, int timeout);                         // 14
ZARVO_API int httpProxyRollBackInstances(const QDVSRollBackReq&, QDVSRollBackRes&, int timeout);           // 15
ZARVO_API int httpProxyGetQueryData(const stQDVSHistoryDataReq&, stQDVSHistoryDataRsp&, int timeout);      // 16
ZARVO_API int httpProxyGetResourceStat(const GetResourceCountReq&, GetResourceCountRsp&, int timeout);     // 17

// 0, or the reason why there was no answer; the result from QDVS is in `errorCode`.
ZARVO_API int httpProxyfetchQdvsRSAKey(const std::string& request, stQdvsRsaKeyFetchRsp&, int timeout);

// Appends the devices in the platform's inventory with these NE ids. Returns 0, or the code of the query that failed.
ZARVO_API int httpProxyGetBatchDeviceInfoByNEId(const std::list<unsigned int>& neIds,
                                                std::list<PMSSysDeviceInfo>& devices);
