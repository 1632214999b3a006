#pragma once

#include "common/report_records.h"
#include "zarvo_sdk/export.h"

// Stores collected data. What is accepted, or not meant to be stored, leaves the list; the rest stays the caller's,
// with rc::ProcessStopping. Waits while the store is full. The pool is not used.
extern "C" ZARVO_API int processPMData(ReportList* records, void* pool);
