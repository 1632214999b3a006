#pragma once

// Network elements: changes of their types, and queries.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"

namespace qinventoryne {

struct QAsnNotefyUpdateDevTypeInfo : AsnSequence {
    AsnInt neID;
    AsnInt typeID;
    AsnInt versionID;
    AsnOcts name;
    AsnOcts ip;
    AsnOcts version;
    qcommon::QAsnNVSList exAttribList;
};
struct QAsnNotefyUpdateDevTypeInfoList : AsnSeqOf<QAsnNotefyUpdateDevTypeInfo> {};

struct QAsnNotefyUpdateDevTypeReq : AsnSequence {
    QAsnNotefyUpdateDevTypeInfoList updateDevTypeInfoLst;
};

struct QAsnNotefyUpdateDevTypeRsp : AsnSequence {
    qcommon::QAsnErrInfoReturn result;
};

struct QAsnNEInfoTemplate : AsnSequence {
    Opt<qcommon::QAsnColumn, 0> name;
    Opt<qcommon::QAsnColumn, 1> version;
    Opt<qcommon::QAsnColumn, 2> preconfig;
    Opt<qcommon::QAsnColumn, 3> configState;
    Opt<qcommon::QAsnColumn, 4> memo;
    Opt<qcommon::QAsnColumn, 5> location;
    Opt<qcommon::QAsnColumn, 6> vendor;
    Opt<qcommon::QAsnColumn, 7> address;
    Opt<qcommon::QAsnColumn, 8> gatewayNeList;
    Opt<qcommon::QAsnColumn, 9> domainList;
    Opt<qcommon::QAsnColumn, 10> userLabel;
    Opt<qcommon::QAsnColumn, 11> owner;
    Opt<qcommon::QAsnColumn, 12> exAttribList;
    Opt<qcommon::QAsnColumn, 13> neType;
};

struct QAsnGetNEInfoReq : AsnSequence {
    AsnTinyInt userID;
    AsnTinyInt emsID;
    Opt<QAsnNEInfoTemplate, 0> attrTemplate;
    qcommon::QAsnNEIDList neList;
};

struct QAsnNEInfo : AsnSequence {
    AsnTinyInt emsID;
    AsnTinyInt oneID;
    AsnTinyInt neID;
    AsnTinyInt phyID;
    AsnTinyInt neType;
    AsnTinyInt shelfType;
    AsnOcts name;
    Opt<AsnOcts, 0> version;
    Opt<AsnTinyInt, 1> preconfig;
    Opt<AsnTinyInt, 2> configState;
    Opt<AsnOcts, 3> memo;
    Opt<AsnOcts, 4> location;
    Opt<AsnOcts, 5> vendor;
    Opt<AsnOcts, 6> address;
    Opt<qcommon::QAsnNEIDList, 7> gatewayNeList;
    Opt<qcommon::QAsnTinyIntList, 8> domainList;
    Opt<AsnOcts, 9> userLabel;
    Opt<AsnOcts, 10> owner;
    Opt<qcommon::QAsnNVSList, 11> exAttribList;
};
struct QAsnNEInfoList : AsnSeqOf<QAsnNEInfo> {};

struct QAsnGetNEInfoRsp : AsnSequence {
    qcommon::QAsnErrInfoReturn result;
    QAsnNEInfoList neInfoList;
};

} // namespace qinventoryne
