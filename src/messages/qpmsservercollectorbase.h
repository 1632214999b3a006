#pragma once

// The parts of the PM server's commands: keys, resources, templates and plans of collections.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"
#include "messages/qinvpmsbase.h"
#include "messages/qpmsbase.h"

namespace qPMSServerCollectorBase {

struct QAsnCollectionIndex : AsnSequence {
    AsnTinyInt collectionType;
    qcommon::QAsnUniResID resID;
    AsnTinyInt indiGrpID;
    AsnTinyInt period;
    AsnTinyInt periodType;
    Opt<qPMSBase::QAsnExtParamList, 0> extAttrList;
    Opt<AsnInt, 1> monitorInstID;
};
struct QAsnCollectionList : AsnSeqOf<QAsnCollectionIndex> {};

struct QAsnCollectionResource : AsnSequence {
    AsnTinyInt neID;
    AsnOcts resID;
    AsnOcts resName;
    qinvPMSBase::QAsnResType resType;
    AsnTinyInt perfResStyle;
    Opt<qPMSBase::QAsnExtParamList, 0> resExtAttrList;
};

struct QAsnPerfDataTemplate : AsnSequence {
    AsnTinyInt templateID;
    qPMSBase::QAsnPerfDataIndiGroupList indiGroupList;
};

struct QAsnTCAConf : AsnSequence {
    AsnTinyInt sequenceID;
    AsnTinyInt crossValue;
    AsnTinyInt isHighOrLow;
    AsnOcts triggerValue;
    Opt<AsnOcts, 0> clearValue;
    Opt<AsnTinyInt, 1> alarmLevel;
};
struct QAsnTCAConfList : AsnSeqOf<QAsnTCAConf> {};

struct QAsnTCAIndiConf : AsnSequence {
    AsnTinyInt indicatorId;
    QAsnTCAConfList tcaConfLst;
};
struct QAsnTCAIndiConfList : AsnSeqOf<QAsnTCAIndiConf> {};

struct QAsnPerfTCAIndiGroup : AsnSequence {
    AsnTinyInt indiGroupID;
    QAsnTCAIndiConfList indiConfList;
};
struct QAsnPerfTCAIndiGroupList : AsnSeqOf<QAsnPerfTCAIndiGroup> {};

struct QAsnPerfTCATemplate : AsnSequence {
    AsnTinyInt templateID;
    QAsnPerfTCAIndiGroupList indiGroupList;
};

struct QAsnCollectionConfig : AsnSequence {
    QAsnCollectionIndex collectionIndex;
    Opt<QAsnPerfDataTemplate, 0> dataTemplateInfo;
    Opt<QAsnPerfTCATemplate, 1> tcaTemplateInfo;
    QAsnCollectionResource perfResourceInfo;
    AsnTinyInt monitorStatus;
    Opt<qPMSBase::QAsnExtParamList, 2> collectionExtAttrList;
};

struct QAsnDateSegmentList : AsnSeqOf<AsnTinyInt> {};

struct QAsnTimeSegment : AsnSequence {
    AsnOcts dataCollectionStartTime;
    AsnOcts dataCollectionEndTime;
};
struct QAsnTimeSegmentList : AsnSeqOf<QAsnTimeSegment> {};

struct QAsnMonitorPlan : AsnSequence {
    AsnOcts collectionStartTime;
    AsnOcts collectionEndTime;
    Opt<AsnTinyInt, 0> schedulePolicyID;
    Opt<AsnTinyInt, 1> repeatPeriod;
    Opt<QAsnDateSegmentList, 2> dateSegmentList;
    Opt<QAsnTimeSegmentList, 3> timeSegmentList;
};

} // namespace qPMSServerCollectorBase
