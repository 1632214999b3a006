#pragma once

// Types that the messages of all modules share, including the general reply to a command.
#include "asnkit/asnkit.h"

namespace qcommon {

struct QAsnTinyIntList : AsnSeqOf<AsnTinyInt> {};

struct QAsnErrInfo : AsnSequence {
    QAsnTinyIntList objID;
    Opt<AsnOcts, 0> objName;
    AsnTinyInt errCode;
    Opt<AsnOcts, 1> strOperDesc;
};
struct QAsnErrInfoList : AsnSeqOf<QAsnErrInfo> {};

struct QAsnErrInfoReturn : AsnSequence {
    AsnTinyInt result;
    Opt<QAsnErrInfoList, 0> errList;
};

struct QAsnUniResID : AsnSequence {
    AsnOcts strFDN;
    AsnOcts strMOC;
    AsnTinyInt neID;
    Opt<AsnOcts, 0> poSerialNum;
};
struct QAsnUniResIDList : AsnSeqOf<QAsnUniResID> {};

struct QAsnNameAndValueString : AsnSequence {
    AsnOcts name;
    AsnOcts value;
};
struct QAsnNVSList : AsnSeqOf<QAsnNameAndValueString> {};

struct QAsnDateTimeType : AsnSequence {
    AsnTinyInt sYear;
    AsnTinyInt cMonth;
    AsnTinyInt cDay;
    AsnTinyInt cHour;
    AsnTinyInt cMinute;
    AsnTinyInt cSecond;
};

struct QAsnSingleReturn : AsnSequence {
    AsnBool isSuccess;
    Opt<AsnTinyInt, 0> retCode;
    Opt<AsnOcts, 1> reason;
};

struct QAsnNEIDList : AsnSeqOf<AsnTinyInt> {};

struct QAsnColumn : AsnSequence {
    AsnOcts strCondition;
};

} // namespace qcommon
