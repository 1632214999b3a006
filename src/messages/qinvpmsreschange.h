#pragma once

// Queries for the usage rates of resources, which NE managers answer.
#include "asnkit/asnkit.h"
#include "messages/qinvpmsbase.h"

namespace qinvPMSResChange {

struct QAsnPMSGetResUsableRateReq : AsnSequence {
    AsnInt iInteval;
    qinvPMSBase::QAsnResIDList lstStrResID;
};

struct QAsnPMSResUsableRate : AsnSequence {
    AsnOcts strResID;
    AsnOcts strResUsableRate;
    AsnOcts strResCurrentUpDownState;
};
struct QAsnPMSResUsableRateList : AsnSeqOf<QAsnPMSResUsableRate> {};

struct QAsnPMSGetResUsableRateRsp : AsnSequence {
    AsnInt iTotalErrCode;
    AsnOcts strTotalErrStr;
    QAsnPMSResUsableRateList lstResUsableRateList;
};

} // namespace qinvPMSResChange
