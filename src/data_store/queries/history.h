#pragma once

#include "messages/qpfmpms.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"

namespace ZARVO_API CDBCollectionTableInterface {

// Collected data of monitored objects, one record for each row; no aggregated ones, and nothing that is kept in files.
// Times in seconds since 1970.
u32 GetHisPM(const qpfmpms::QAsnPMFilterList&, int startTime, int endTime, int queryMode, qpfmpms::QAsnPMRecordList&);

} // namespace CDBCollectionTableInterface

using CDBCollectionTableInterface::GetHisPM;
