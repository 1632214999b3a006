#pragma once

// Error responses, template limits and scenarios.
#include "asnkit/asnkit.h"

namespace ASNCommon {

struct AsnErrorResponse : AsnSequence_ExTag {
    AsnInt errorCode;
    Opt<AsnOcts, untagged> reason;
};

struct AsnHAAPTemplateModify : AsnSequence_ExTag {
    AsnInt templateID;
    AsnInt indiID;
    AsnOcts thresholdLimit;
};
using AsnHAAPTemplateModifyList = AsnSeqOf<AsnHAAPTemplateModify>;

struct AsnPMSNameAndValueString : AsnSequence_ExTag {
    AsnOcts name;
    AsnOcts value;
};
using AsnPMSNameAndValueStringList = AsnSeqOf<AsnPMSNameAndValueString>;
using AsnDevIDLst = AsnSeqOf<AsnInt>;
using AsnPMSIntList = AsnSeqOf<AsnInt>;

struct AsnResourceType : AsnSequence_ExTag {
    AsnInt resTypeID;
    Opt<AsnInt, 0> deviceRole;
    Opt<AsnInt, 1> isNETmpl;
    Opt<AsnResourceType, 2> backTrace;
};
using AsnResourceTypeList = AsnSeqOf<AsnResourceType>;

struct AsnGetScenarioResourceTree : AsnSequence_ExTag {
    AsnOcts scenarioName;
    AsnResourceTypeList resTypeIdList;
};
using AsnGetScenarioResourceTreeList = AsnSeqOf<AsnGetScenarioResourceTree>;

struct AsnGetScenarioInfoResp : AsnSequence_ExTag {
    AsnGetScenarioResourceTreeList scenarioList;
};

struct AsnResourceIdIndicatorId : AsnSequence_ExTag {
    AsnOcts strResId;
    AsnInt indicatorId;
};

} // namespace ASNCommon
