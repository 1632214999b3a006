#pragma once

#include "common/report_records.h"
#include "snmp_collector/collect_task.h"

// What all makers of records share.

ReportPtr newReport(const StCollectRound&);            // without values
StIndicatorValue describe(const StructIndicatorInfo&); // likewise

// A value outside the configured range of its indicator becomes FORMULA_INVALID_VALUE.
void checkMaxMinValue(const StructIndicatorInfo&, long double& value);
