#pragma once

// Commands of the PM server to the collectors, and the periods that collectors set on resources.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"
#include "messages/qinvpmsbase.h"
#include "messages/qpmsbase.h"
#include "messages/qpmsservercollectorbase.h"

namespace qPMSServerCollector {

struct QAsnCollectionConfigList : AsnSeqOf<qPMSServerCollectorBase::QAsnCollectionConfig> {};

struct QAsnCreateCollectionReq : AsnSequence {
    QAsnCollectionConfigList collectionList;
    Opt<qPMSServerCollectorBase::QAsnMonitorPlan, 0> monitorPlan;
    AsnTinyInt bestEffort;
    Opt<qPMSBase::QAsnExtParamList, 1> extAttrList;
};

struct QAsnCollectionProcessState : AsnSequence {
    AsnTinyInt collectionCount;
    AsnTinyInt finishedCount;
};

struct QAsnCreateCollectionExRsp : AsnSequence {
    qcommon::QAsnErrInfoReturn response;
    QAsnCollectionProcessState precessState;
};

struct QAsnModifyCollectionReq : AsnSequence {
    QAsnCollectionConfigList modifyCollectionLst;
    qcommon::QAsnTinyIntList operationList;
    AsnTinyInt bestEffort;
    Opt<qPMSServerCollectorBase::QAsnPerfDataTemplate, 0> dataTemplateInfo;
    Opt<qPMSServerCollectorBase::QAsnPerfTCATemplate, 1> tcaTemplateInfo;
    Opt<AsnTinyInt, 2> monPeriod;
    Opt<qPMSServerCollectorBase::QAsnMonitorPlan, 3> monitorPlan;
};

struct QAsnModifyCollectionRsp : AsnSequence {
    qcommon::QAsnErrInfoReturn response;
};

struct QAsnDeleteCollectionReq : AsnSequence {
    AsnTinyInt bestEffort;
    QAsnCollectionConfigList collectionList;
    Opt<qPMSBase::QAsnExtParamList, 0> extAttrList;
};

struct QAsnDeleteCollectionRsp : AsnSequence {
    qcommon::QAsnErrInfoReturn response;
};

struct QAsnUpdateCollectionStateReq : AsnSequence {
    AsnTinyInt bestEffort;
    AsnTinyInt collectionOpType;
    qPMSServerCollectorBase::QAsnCollectionList collectionList;
    Opt<qinvPMSBase::QAsnResType, 0> resType;
};

struct QAsnUpdateCollectionStateRsp : AsnSequence {
    qcommon::QAsnErrInfoReturn response;
};

struct QAsnDeletedTmplSchedIDList : AsnSeqOf<AsnTinyInt> {};

struct QAsnDelTmplScheduleNotfy : AsnSequence {
    QAsnDeletedTmplSchedIDList lstDeletedIDs;
};

struct QAsnSetPeriodRes : AsnSequence {
    qcommon::QAsnUniResID resInfo;
    qinvPMSBase::QAsnResType resType;
    AsnInt indiGrpId;
    AsnInt period;
};
struct QAsnSetPeriodResList : AsnSeqOf<QAsnSetPeriodRes> {};

struct QAsnPMSSetPeriodReq : AsnSequence {
    QAsnSetPeriodResList resourceInfo;
};

struct QAsnPMSSetPeriodRsp : AsnSequence {
    AsnTinyInt result;
    QAsnSetPeriodResList failedResInfo;
};

struct AsnSetPmsPeriod : AsnSequence {
    AsnTinyInt neID;
    AsnInt iPeriodId;
    AsnInt iOldPeriodValue;
    AsnInt iNewPeriodValue;
    Opt<qcommon::QAsnSingleReturn, 0> poReturn;
};
struct AsnSetPmsPeriodList : AsnSeqOf<AsnSetPmsPeriod> {};

struct QAsnGetBulkFileReq : AsnSequence {
    AsnTinyInt neID;
    AsnOcts fileName;
    AsnOcts filePath;
};

struct QAsnGetBulkFileRsp : AsnSequence {
    qcommon::QAsnErrInfoReturn result;
};

} // namespace qPMSServerCollector
