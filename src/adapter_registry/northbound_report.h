#pragma once

#include "common/cache.h"
#include "common/indicator_records.h"
#include "common/nbi_records.h"
#include "common/report_records.h"
#include "zarvo_sdk/export.h"

// What collected reports are called in northbound text files.
class ZARVO_API NorthboundLabels {
public:
    // With the titles of its columns. What isn't known of the group or the device stays empty.
    CNBIDataHandle setDataHandle(const StCollectionReport&);

private:
    Cache<u32, StIndicatorGroupInfo> m_groups;
};

// The fields in front of a resource's values: 5,"device","id","name",2024-03-01 12:15:00,15
ZARVO_API void appendLabels(std::string& row, const CNBIDataHandle&, const StReportResource&, std::string_view time);
