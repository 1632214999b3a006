#pragma once

#include "common/report_records.h"
#include "snmp_collector/collect_task.h"

// Shared by all code that creates records.

ReportPtr newReport(const StCollectRound&);            // without values
StIndicatorValue describe(const StructIndicatorInfo&); // without a value

// Replaces a value outside the configured range of its indicator by FORMULA_INVALID_VALUE.
void checkMaxMinValue(const StructIndicatorInfo&, long double& value);
