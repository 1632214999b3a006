#pragma once

// Reports about devices from the PM server, rollbacks, tests and custom periods.
#include "asnkit/asnkit.h"
#include "messages/asncommon.h"
#include "messages/qpmsservercollector.h"
#include "messages/qpmsservercollectorbase.h"

namespace Pms_Server_Collector {

struct AsnSnmpV3Param : AsnSequence {
    AsnOcts userName;
    AsnOcts contextName;
    AsnOcts contextID;
    AsnOcts engineID;
    AsnTinyInt authProtocal;
    AsnSecret authPwd;
    AsnTinyInt privProto;
    AsnSecret privPwd;
    AsnOcts location;
};

struct AsnNESnmpParamUpdateRpt : AsnSequence {
    AsnTinyInt neID;
    AsnTinyInt protocolVer;
    AsnSecret getCommunity;
    AsnSecret setCommunity;
    AsnTinyInt statPollInterval;
    AsnTinyInt confPollInterval;
    AsnTinyInt timeout;
    AsnTinyInt retries;
    AsnTinyInt getBulkFlag;
    AsnTinyInt nonRepeatCnt;
    AsnTinyInt maxRepeatCnt;
    Opt<AsnSnmpV3Param, 0> v3Param;
    Opt<ASNCommon::AsnPMSNameAndValueStringList, 1> extParamLst;
};

struct AsnNECommonInfo : AsnSequence {
    AsnTinyInt neID;
    AsnOcts neIPAddr;
    AsnOcts neName;
    AsnTinyInt neTypeId;
    AsnOcts neTypeName;
    AsnOcts neVersion;
    Opt<AsnTinyInt, untagged> port;
};

struct AsnDevAttrUpdateRpt : AsnSequence {
    AsnTinyInt neID;
    AsnNECommonInfo neCommInfo;
    Opt<ASNCommon::AsnPMSNameAndValueStringList, untagged> extParamLst;
};

struct AsnRollbackCollectorReq : AsnSequence {
    ASNCommon::AsnDevIDLst neIDList;
};

struct AsnRollbackCollectorRsp : AsnSequence {
    ASNCommon::AsnErrorResponse response;
};

struct AsnIndiValue : AsnSequence {
    AsnTinyInt indiID;
    AsnOcts inidValue;
};
using AsnPMTestValueList = AsnSeqOf<AsnIndiValue>;

struct AsnPMTestData : AsnSequence {
    AsnOcts resName;
    qPMSServerCollectorBase::QAsnCollectionIndex collectionIndex;
    ASNCommon::AsnErrorResponse testResult;
    AsnPMTestValueList pmValueList;
};

struct AsnTestMonitorCollectionRsp : AsnSequence {
    AsnPMTestData pmTestData;
    AsnTinyInt nResult;
    AsnTinyInt nProgress;
    AsnTinyInt nListenerID;
};

struct AsnSetPmsCustPeriodInfo : AsnSequence {
    qPMSServerCollector::AsnSetPmsPeriodList lstCustPeriod;
    ASNCommon::AsnErrorResponse oError;
};

} // namespace Pms_Server_Collector
