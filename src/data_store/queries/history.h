#pragma once

#include "messages/qpfmpms.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"

namespace ZARVO_API CDBCollectionTableInterface {

// Collected data of monitored objects, with a record for each row. Doesn't include aggregated data, or data that is
// stored in files. Times are in seconds since 1970.
u32 GetHisPM(const qpfmpms::QAsnPMFilterList&, int startTime, int endTime, int queryMode, qpfmpms::QAsnPMRecordList&);

} // namespace CDBCollectionTableInterface

using CDBCollectionTableInterface::GetHisPM;
