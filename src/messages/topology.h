/*
 * The structs define the encoded form as well as the C++ type: plain members are required, and an
 * Opt member may be absent and is recognised by its tag number. Changing the order of members, a
 * tag or whether a field is optional therefore changes the bytes that other processes exchange.
 * Small records are put together into lists and larger records, which in turn form the requests,
 * responses and notifications.
 */
#pragma once

// Devices, resources and topology nodes in the form of the inventory and the topology, and traps.
#include "asnkit/asnkit.h"

using AsnZoneWeekOfMonth = AsnEnum;
using AsnZoneDayOfWeek = AsnEnum;
using AsnZoneDayLightType = AsnEnum;
using AsnSnmpParaInt = AsnInt;
using AsnSnmpParaInt1 = AsnInt;
using AsnTopoDevTypeInt = AsnInt;

struct AsnResDNList : AsnSeqOf<AsnOcts> {};

// The list of names is required, so a relation without resources still carries an empty list.
struct AsnRelation : AsnSequence {
    AsnInt iRelation;
    AsnInt iDepend;
    AsnResDNList aResDN;
};
struct AsnDistinguishedResourceSeqOf : AsnSeqOf<AsnRelation> {};

// Just the name is required. An absent field and an empty one are different in the encoding, so a
// reader has to check for presence before using a value.
struct AsnDistinguishedResource : AsnSequence {
    AsnOcts resDN;
    Opt<AsnOcts, 0> label;
    Opt<AsnInt, 1> maintype;
    Opt<AsnInt, 2> subtype;
    Opt<AsnInt, 3> iResNumber;
    Opt<AsnOcts, 4> wholeLabel;
    Opt<AsnDistinguishedResourceSeqOf, 5> aResRelation;
};

// The value is text whatever the attribute, so its meaning depends on the ids sent with it.
struct AsnResAttrTab : AsnSequence {
    AsnInt iResAttrID;
    AsnOcts strValue;
    AsnInt iAttrGID;
};
struct AsnResAttrList : AsnSeqOf<AsnResAttrTab> {};
using AsnResourceTabSeqOf = AsnSeqOf<AsnResAttrTab>;
// Has the same elements as AsnResAttrList and thus the same encoding, but is a separate type in
// C++.
struct AsnResourceReqSeqOf : AsnSeqOf<AsnResAttrTab> {};

struct AsnDevMaintenanceInfo : AsnSequence {
    AsnInt iIndex;
    AsnOcts szSupporter;
    AsnOcts szDept;
    AsnOcts szPhoneNo;
    AsnOcts szEmail;
    Opt<AsnOcts, 0> szReserve1;
};
struct AsnResourceReqSeqOf1 : AsnSeqOf<AsnDevMaintenanceInfo> {};
struct AsnResourceReqSeqOf2 : AsnSeqOf<AsnInt> {};

// The tags start at 0 again although res has its own tags 0 to 5. They need to be unique just
// within one record.
struct AsnResourceReq : AsnSequence {
    AsnDistinguishedResource res;
    Opt<AsnResourceReqSeqOf, 0> attrList;
    Opt<AsnInt, 1> iUserID;
    Opt<AsnInt, 2> iFlag;
    Opt<AsnResourceReqSeqOf1, 3> aMaintainInfoTab;
    Opt<AsnResourceReqSeqOf2, 4> attrGrpIDLst;
};
using AsnResHandsyncRspSeqOf = AsnSeqOf<AsnResourceReq>;

// Matches AsnDistinguishedResource up to tag 3. Tag 4 is the attribute list here but the whole
// label there, so one can't be decoded as the other.
struct AsnResourceNotify : AsnSequence {
    AsnOcts resDN;
    Opt<AsnOcts, 0> label;
    Opt<AsnInt, 1> maintype;
    Opt<AsnInt, 2> subtype;
    Opt<AsnInt, 3> iResNumber;
    Opt<AsnResAttrList, 4> lstattr;
    Opt<AsnInt, 5> iid;
    Opt<AsnInt, 6> userid;
};
using AsnResourceNotifyList = AsnSeqOf<AsnResourceNotify>;

// Types and number are required here, unlike in AsnDistinguishedResource and AsnResourceNotify.
struct AsnResourceTab : AsnSequence {
    AsnOcts aResDN;
    AsnInt iResMainType;
    AsnInt iResSubType;
    AsnInt iResNumber;
    Opt<AsnResourceTabSeqOf, 0> aResAttrTab;
    Opt<AsnOcts, 1> wholeLabel;
};
using AsnResIfModifyResAttrReqSeqOf = AsnSeqOf<AsnResourceTab>;

struct AsnEmsIfDelDevReq : AsnSequence {
    AsnInt iUserID;
    AsnInt iDevID;
};

// The bytes don't name the message: a requestid of 5 gives 30 03 02 01 05, like any record with
// one integer of that value. The receiver has to know the type beforehand.
struct AsnResHandsyncReq : AsnSequence {
    AsnInt requestid;
};

struct AsnResHandsyncRsp : AsnSequence {
    AsnInt result;
    // Being optional in the middle is possible because the tag differs from that of the integer
    // that follows.
    Opt<AsnResHandsyncRspSeqOf, 0> res;
    AsnInt end;
    AsnInt sno;
};

struct AsnEmsIfResetSnmpEngineIDReq : AsnSequence {
    AsnInt iDevID;
    AsnOcts strEngineID;
    Opt<AsnInt, 0> iExtPara;
};

struct AsnSendTrapStrc : AsnSequence {
    AsnSecret strTrapPdu; // the SNMP message as received, with its community
    AsnInt ulDevID;
    AsnInt ucType;
    AsnInt ulRecvModuleID;
};

struct AsnDayLightRuleStruc : AsnSequence {
    AsnInt iMonth;
    AsnInt iDay;
    AsnInt iHour;
    AsnInt iMinute;
    AsnInt iSecond;
    AsnZoneWeekOfMonth iWeekofMonth;
    AsnZoneDayOfWeek iDayOfWeek;
    AsnZoneDayLightType iDayLightRuleType;
};

// The two rules are independent in the encoding, so one may arrive without the other.
struct AsnEmsIfZoneInfo : AsnSequence {
    AsnInt iZone;
    Opt<AsnInt, 0> iDayLightOffset;
    Opt<AsnDayLightRuleStruc, 1> oDayLightStartRule;
    Opt<AsnDayLightRuleStruc, 2> oDayLightEndRule;
    Opt<AsnOcts, 3> strZoneName;
};

struct ASNULList : AsnSeqOf<AsnInt> {};

struct AsnTMKEY2SVAL : AsnSequence {
    AsnOcts asnKey;
    AsnOcts asnVal;
};
struct AsnMAPTMKEY2SVAL : AsnSeqOf<AsnTMKEY2SVAL> {};

struct AsnNodeAttr : AsnSequence {
    AsnOcts strParentSubmapID;
    AsnOcts strNodeID;
    Opt<AsnOcts, 0> strLabel;
    Opt<AsnOcts, 1> strSymbolType;
    Opt<AsnInt, 2> iFixFlag;
    Opt<AsnOcts, 3> strComment;
    // A list of numbers, in spite of the singular name.
    Opt<ASNULList, 4> iRoleType;
    Opt<AsnOcts, 5> strNodeType;
    Opt<AsnInt, 6> iViewID;
    Opt<AsnOcts, 7> strNodeAlias;
    Opt<AsnMAPTMKEY2SVAL, 8> asnKey2Val;
};
struct AsnMapIfUpdateNodeReqSeqOf : AsnSeqOf<AsnNodeAttr> {};

struct AsnEmsIfUpdateDevReq : AsnSequence {
    AsnInt iDevID;
    Opt<AsnOcts, 0> strDevSubnetMask;
    Opt<AsnOcts, 1> strDevIPAddr;
    Opt<AsnOcts, 2> strDevMACAddr;
    Opt<AsnOcts, 3> strDevName;
    Opt<AsnInt, 4> iPort;
    Opt<AsnInt, 5> iDevVersion;
    Opt<ASNULList, 6> lstDevRole;
    Opt<AsnInt, 7> iDevTypeID;
    Opt<AsnOcts, 8> strDevSysOID;
    Opt<AsnNodeAttr, 9> aNodeAttr;
    Opt<AsnOcts, 10> strCodeSet;
    Opt<AsnOcts, 11> strDevDetailVersion;
};

// Community names and the user-based fields of SNMPv3 are both required, so those that don't apply
// are still sent. Communities and passwords are AsnSecret, which keeps them out of printed
// messages; a new secret field needs the same type.
struct AsnSnmpPara : AsnSequence {
    AsnSnmpParaInt iVersion;
    AsnSecret szGetCommunity;
    AsnSecret szSetCommunity;
    AsnInt iPort;
    AsnInt iStatusPollInterval;
    AsnInt iConfPollInterval;
    AsnInt iTimeout;
    AsnInt iRetries;
    AsnSnmpParaInt1 iUseGetBulk;
    AsnInt iMinRepeat;
    AsnInt iMaxRepeat;
    AsnOcts szDevstrUserName;
    AsnOcts szContextName;
    AsnOcts szContextID;
    AsnInt iAuthProto;
    AsnSecret szAuthPwd;
    AsnInt iPrivProto;
    AsnSecret szPrivPwd;
    Opt<AsnOcts, 0> szLocation;
    Opt<AsnOcts, 1> szEngineID;
    AsnInt iUserID;
};

struct AsnTopoDevType : AsnSequence {
    AsnInt iDevSeriesID;
    AsnInt iDevTypeID;
    AsnInt iDevVersionID;
    AsnTopoDevTypeInt iProtocol;
    AsnInt iDaemoniProcID;
    AsnOcts strDevSeriesName;
    AsnOcts strDevTypeName;
    AsnOcts strDevVersionName;
    AsnOcts strDevSysOID;
    AsnInt iUserCreateable;
    Opt<AsnInt, 0> iEnableUpdate;
    Opt<AsnOcts, 1> strTreeName;
    Opt<AsnInt, 2> iSupportZone;
    Opt<AsnInt, 3> iExtAttr;
};

struct AsnMapIfUpdateNodeReq : AsnSequence {
    AsnInt iUserID;
    AsnMapIfUpdateNodeReqSeqOf oNodeSet;
};
