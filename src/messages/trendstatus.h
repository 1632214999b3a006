/*
 * One request applies a single operation to a list of resources, each with its indicator group and
 * granularity; the one error number in the response covers the whole list.
 */
#pragma once

// The resources whose trends are monitored.
#include "asnkit/asnkit.h"

namespace TrendStatus {

struct AsnUpdateTrendStatusStateItem : AsnSequence_ExTag {
    AsnOcts resID;
    AsnInt indicatorGroupID;
    AsnInt granularity;
};
using AsnUpdateTrendStatusStateList = AsnSeqOf<AsnUpdateTrendStatusStateItem>;

struct AsnUpdateTrendStatusStateReq : AsnSequence_ExTag {
    AsnInt trendStatusOperation;
    AsnUpdateTrendStatusStateList oAsnUpdateTrendStatusStateItem;
};

struct AsnUpdateTrendStatusStateRsp : AsnSequence_ExTag {
    AsnInt errorResponse;
};

} // namespace TrendStatus
