#pragma once

// Usage rates of resources, asked of the NE managers.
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
