#include "device_info/remote/device_record.h"

using namespace q_PMS_Collector_Server;

namespace {

u16 low(const AsnInt& number) { return static_cast<u16>(number); }

structDeviceInfo ParseDevBasicInfoAsn(const AsnRemoteDevBasicInfo& asn) {
    return {
        .ulDevId = asn.ulDevId.asUnsigned(),
        .usDevTypeID = low(asn.usDevTypeID),
        .nDevVersionID = asn.nDevVersionID.asUnsigned(),
        .strDevVersion = asn.strDevVersion.text(),
        .strDevDetailVersion = asn.strDevDetailVersion.text(),
        .strDeviceName = asn.strDeviceName.text(),
        .strDeviceIpAddress = asn.strDeviceIpAddress.text(),
        .strDevTypeName = asn.strDevTypeName.text(),
    };
}

stDevProperty ParseDevPropertyAsn(const AsnEmsIfUpdateDevReq& asn) {
    return {
        .iDevID = asn.iDevID.asUnsigned(),
        .iDevVersion = asn.iDevVersion.valueOrDefault().asUnsigned(),
        .iPort = asn.iPort.valueOrDefault().asUnsigned(),
        .iDevTypeID = low(asn.iDevTypeID.valueOrDefault()),
        .strDevIPAddr = asn.strDevIPAddr.valueOrDefault().text(),
        .strDevSubnetMask = asn.strDevSubnetMask.valueOrDefault().text(),
        .strDevMACAddr = asn.strDevMACAddr.valueOrDefault().text(),
        .strDevName = asn.strDevName.valueOrDefault().text(),
    };
}

// The message always has this part. If a device has no SNMP parameters, the part is empty, and the device id remains 0.
stDevSNMPPara ParseDevSnmpParaAsn(u32 devId, const AsnSnmpPara& asn) {
    if (asn.iVersion == 0 && asn.iPort == 0 && asn.szGetCommunity.empty()) return {};
    return {
        .id = devId,
        .iVersion = asn.iVersion,
        .iPortNum = asn.iPort,
        .iStatPollInterval = asn.iStatusPollInterval,
        .iConfPollInterval = asn.iConfPollInterval,
        .usTimeout = low(asn.iTimeout),
        .usRetries = low(asn.iRetries),
        .usGetBulkFlag = low(asn.iUseGetBulk),
        .usNonRepeatCnt = low(asn.iMinRepeat),
        .usMaxRepeatCnt = low(asn.iMaxRepeat),
        .strGetCommunity = asn.szGetCommunity.text(),
        .strSetCommunity = asn.szSetCommunity.text(),
        .strUserName = asn.szDevstrUserName.text(),
        .strContextName = asn.szContextName.text(),
        .strContextID = asn.szContextID.text(),
        .engineId = asn.szEngineID.valueOrDefault().text(),
        .usAuthProtocal = low(asn.iAuthProto),
        .usPrivProto = low(asn.iPrivProto),
        .strAuthPwd = asn.szAuthPwd.text(),
        .strPrivPwd = asn.szPrivPwd.text(),
        .location = asn.szLocation.valueOrDefault().text(),
    };
}

DevTypeInfo ParseDevTypeInfoAsn(const AsnTopoDevType& asn) {
    return {
        .iDevTypeID = low(asn.iDevTypeID),
        .iProtocol = low(asn.iProtocol),
        .iDaemoniProcID = low(asn.iDaemoniProcID),
        .iDevVersionID = asn.iDevVersionID.asUnsigned(),
        .iDevSeriesID = asn.iDevSeriesID.asUnsigned(),
        .iUserCreateable = asn.iUserCreateable.asUnsigned(),
        .iEnableUpdate = asn.iEnableUpdate.valueOrDefault().asUnsigned(),
        .iSupportZone = asn.iSupportZone.valueOrDefault().asUnsigned(),
        .iExtAttr = asn.iExtAttr.valueOrDefault().asUnsigned(),
        .strDevVersionName = asn.strDevVersionName.text(),
        .strDevTypeName = asn.strDevTypeName.text(),
        .strDevSeriesName = asn.strDevSeriesName.text(),
        .strDevSysOID = asn.strDevSysOID.text(),
        .strTreeName = asn.strTreeName.valueOrDefault().text(),
    };
}

StZoneRule ruleOf(const AsnDayLightRuleStruc& asn) {
    return {asn.iMonth,  asn.iDay,         asn.iHour,      asn.iMinute,
            asn.iSecond, asn.iWeekofMonth, asn.iDayOfWeek, asn.iDayLightRuleType};
}

CZoneInfo zoneOf(const AsnEmsIfZoneInfo& asn) {
    return {asn.iZone, asn.iDayLightOffset.valueOrDefault(), ruleOf(asn.oDayLightStartRule.valueOrDefault()),
            ruleOf(asn.oDayLightEndRule.valueOrDefault())};
}

} // namespace

StRemoteDevAllInfo ParseDevAllInfoAsn(const AsnRemoteDevAllInfo& asn) {
    const u32 devId = asn.nDevID.asUnsigned();
    return {
        .nDevID = devId,
        .nDevProtocol = low(asn.nDevProtocol),
        .oDevBasicInfo = ParseDevBasicInfoAsn(asn.oDevBasicInfo),
        .oDevProperty = ParseDevPropertyAsn(asn.oDevProperty),
        .oDevSNMPPara = ParseDevSnmpParaAsn(devId, asn.oDevSNMPPara),
        .oDevTypeInfo = ParseDevTypeInfoAsn(asn.oDevTypeInfo),
        .cZoneInfo = zoneOf(asn.oDevBasicInfo.cZoneInfo),
    };
}
