#pragma once

#include "common/report_records.h"
#include "zarvo_sdk/export.h"

// Stores collected data. Records that are accepted, or that must not be stored, are removed from the list. The others
// stay with the caller, and rc::ProcessStopping is returned. Waits while the store is full. The pool is not used.
extern "C" ZARVO_API int processPMData(ReportList* records, void* pool);
