#pragma once

// Monitored resources, indicators and their values, and parameters by name.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"
#include "messages/qinvpmsbase.h"

namespace qPMSBase {

struct QAsnExtParam : AsnSequence {
    AsnOcts paramName;
    AsnOcts paramValue;
};
struct QAsnExtParamList : AsnSeqOf<QAsnExtParam> {};

struct QAsnSLAPara : AsnSequence {
    Opt<AsnInt, 0> attributeId;
    AsnOcts attributeValue;
    AsnOcts attributeName;
    Opt<qcommon::QAsnSingleReturn, 1> returnValue;
};
struct QAsnSLAParaList : AsnSeqOf<QAsnSLAPara> {};

struct QAsnTestPathTypeSLAParam : AsnSequence {
    AsnInt testPathTypeId;
    QAsnSLAParaList slaParaLst;
};
struct QAsnTestPathTypeSLAParamLst : AsnSeqOf<QAsnTestPathTypeSLAParam> {};

struct QAsnResMemberList;
struct QAsnPerfResource : AsnSequence {
    Opt<AsnTinyInt, 0> neID;
    qcommon::QAsnUniResID resID;
    Opt<AsnOcts, 1> resName;
    Opt<AsnOcts, 2> tdtName;
    Opt<qinvPMSBase::QAsnResType, 3> resType;
    Opt<QAsnResMemberList, 4> resMemList;
    Opt<QAsnExtParamList, 5> resExtAttrList;
    Opt<QAsnTestPathTypeSLAParamLst, 6> slaParaLst;
};
struct QAsnResMemberList : AsnSeqOf<QAsnPerfResource> {};

struct QAsnDataIndiConf : AsnSequence {
    AsnTinyInt indicatorId;
};
struct QAsnDataIndiConfList : AsnSeqOf<QAsnDataIndiConf> {};

struct QAsnPerfDataIndiGroup : AsnSequence {
    AsnTinyInt indiGroupID;
    QAsnDataIndiConfList indiConfList;
};
struct QAsnPerfDataIndiGroupList : AsnSeqOf<QAsnPerfDataIndiGroup> {};

struct QAsnIndiValue : AsnSequence {
    AsnTinyInt indiID;
    AsnOcts indiValue;
};
struct QAsnIndiValueList : AsnSeqOf<QAsnIndiValue> {};

struct QAsnResAttr : AsnSequence {
    qcommon::QAsnUniResID resID;
    AsnOcts resName;
};
struct QAsnResAttrList : AsnSeqOf<QAsnResAttr> {};

} // namespace qPMSBase
