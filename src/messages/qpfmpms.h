#pragma once

// The history query: filters, records and static data of indicators.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"

namespace qpfmpms {

struct QAsnPMMonObj : AsnSequence {
    qcommon::QAsnUniResID monObj;
};
struct QAsnPMMonObjList : AsnSeqOf<QAsnPMMonObj> {};
struct QAsnPMFilterSeqOf : AsnSeqOf<AsnOcts> {};
struct QAsnPMFilterSeqOf1 : AsnSeqOf<AsnOcts> {};

struct QAsnPMFilter : AsnSequence {
    AsnTinyInt neID;
    QAsnPMMonObjList monObj;
    Opt<QAsnPMFilterSeqOf, 0> periodList;
    Opt<QAsnPMFilterSeqOf1, 1> parameterNameList;
    Opt<qcommon::QAsnTinyIntList, 2> pmLocationList;
    Opt<qcommon::QAsnSingleReturn, 3> result;
    Opt<qcommon::QAsnTinyIntList, 4> indicatorList;
};
struct QAsnPMFilterList : AsnSeqOf<QAsnPMFilter> {};

struct QAsnPMDataRecord : AsnSequence {
    AsnTinyInt indicatorID;
    AsnOcts value;
    Opt<AsnOcts, 0> offset;
};
struct QAsnPMDataRecordList : AsnSeqOf<QAsnPMDataRecord> {};

struct QAsnPMRecord : AsnSequence {
    QAsnPMMonObj moObj;
    AsnTinyInt startTime;
    AsnTinyInt endTime;
    AsnOcts period;
    QAsnPMDataRecordList recordList;
    Opt<QAsnPMMonObj, 0> moParentObj;
    Opt<qcommon::QAsnNVSList, 1> poExAttrList;
};
struct QAsnPMRecordList : AsnSeqOf<QAsnPMRecord> {};

struct QAsnPMStaticData : AsnSequence {
    AsnTinyInt indicatorID;
    AsnTinyInt indicatorGroupID;
    AsnOcts indicatorName;
    AsnOcts unit;
    AsnTinyInt pmLocation;
    AsnOcts pmParameter;
    Opt<AsnTinyInt, 0> fbType;
};

} // namespace qpfmpms
