#pragma once

#include "messages/qpfmpms.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"

namespace ZARVO_API CDBCollectionTableInterface {

// Stored data of monitored objects, one record for each row. Times in seconds since 1970.
u32 GetHisPM(const qpfmpms::QAsnPMFilterList&, int startTime, int endTime, int queryMode, qpfmpms::QAsnPMRecordList&);

} // namespace CDBCollectionTableInterface

using CDBCollectionTableInterface::GetHisPM;
