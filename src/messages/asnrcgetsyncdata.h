#pragma once

// Schedules from the PM server, and the files that are ready for its data synchronisation.
#include "asnkit/asnkit.h"
#include "messages/qpmsservercollectorbase.h"

namespace ASNRCGetSyncData {

struct AsnScheduleInfo : AsnSequence_ExTag {
    AsnTinyInt schedulePolicyID;
    AsnTinyInt repeatPeriod;
    Opt<qPMSServerCollectorBase::QAsnDateSegmentList, 0> dateSegmentList;
    Opt<qPMSServerCollectorBase::QAsnTimeSegmentList, 1> timeSegmentList;
};

struct AsnPMDataTransferInfo : AsnSequence_ExTag {
    AsnOcts currentFolderName;
    AsnInt indicatorGroupId;
    UTCTime curDateTime;
};

} // namespace ASNRCGetSyncData
