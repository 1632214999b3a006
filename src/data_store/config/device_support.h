#pragma once

#include "common/collection_records.h"
#include "common/device_records.h"
#include "common/indicator_records.h"
#include "dbgate/dbgate.h"
#include <list>

struct _StRTPIndiInfo { // an indicator for real-time monitoring
    std::string strRtpText1, strRtpText2, strRtpText3;
    std::string strFormula; // the device's formula; see isDelivered
    u32 ulRtpIndiID = 0, ulRtpValue1 = 0, ulRtpValue2 = 0;
    u32 ulPriority = 0; // priority of the row with this formula
    u32 ulRtpValue3 = 0, ulRtpValue4 = 0, ulRtpValue5 = 0;
};
struct _StRTPIndiGrpInfo {
    std::string strGrpText1, strGrpText2;
    std::list<_StRTPIndiInfo> lstRtpIndicators;
    u32 ulIndiGrpID = 0, ulGrpValue = 0;
};

// Determines what a device type delivers with a certain software version.
namespace ZARVO_API CDBStaticInfoInterfaceMgr {

u32 getIndiInfoForResource(u32 resTypeId, const structDeviceInfo&, std::list<_StRTPIndiGrpInfo>&, int supportType);
// Removes those that are not delivered.
u32 getDeviceSupportedIndicator(std::list<_StRTPIndiInfo>&, const structDeviceInfo&);
u32 getPtnIndiInfoListByIndiIdList(std::list<u32>& indiIds, std::list<_StRTPIndiGrpInfo>&, int supportType);
u32 getResouceEnableFormula(const _stDevVersion&, _stPMCollectionResource&);
u32 isSupportCurrentDataQuery(u32 deviceId, std::list<u32> indiGroupIds, bool& supported, dao::CSqlSession&);
u32 getIndiGroupListByDevTypeAndDevDetailVersion(u16 devTypeId, const std::string& version,
                                                 std::list<u32>& indiGroupIds, dao::CSqlSession&);

} // namespace CDBStaticInfoInterfaceMgr

using CDBStaticInfoInterfaceMgr::getIndiGroupListByDevTypeAndDevDetailVersion;
using CDBStaticInfoInterfaceMgr::getResouceEnableFormula;
using CDBStaticInfoInterfaceMgr::isSupportCurrentDataQuery;
inline constexpr auto& PMSGetIndiInfoForResource = CDBStaticInfoInterfaceMgr::getIndiInfoForResource;
inline constexpr auto& PMSgetDeviceSupportedIndicator = CDBStaticInfoInterfaceMgr::getDeviceSupportedIndicator;
inline constexpr auto& PMSGetPtnIndiInfoListByIndiIdList = CDBStaticInfoInterfaceMgr::getPtnIndiInfoListByIndiIdList;

// Groups that can be enabled on a device for special measurements.
namespace ZARVO_API CDeviceConfigEnableStaticInfo {

// True: at least one of the groups is enabled for this type.
extern "C" bool isDevEnableSupportForIndiGrp(const _stDevVersion&, std::list<u32> indiGroupIds, u32 enableType);

} // namespace CDeviceConfigEnableStaticInfo

using CDeviceConfigEnableStaticInfo::isDevEnableSupportForIndiGrp;
