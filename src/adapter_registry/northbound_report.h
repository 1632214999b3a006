#pragma once

#include "common/cache.h"
#include "common/indicator_records.h"
#include "common/nbi_records.h"
#include "common/report_records.h"
#include "zarvo_sdk/export.h"

// Names that are used in northbound text files.
class ZARVO_API NorthboundLabels {
public:
    // Includes the titles of its columns. Unknown values of the group or the device are empty.
    CNBIDataHandle setDataHandle(const StCollectionReport&);

private:
    Cache<u32, StIndicatorGroupInfo> m_groups;
};

// The fields before a resource's values: 5,"device","id","name",2024-03-01 12:15:00,15
ZARVO_API void appendLabels(std::string& row, const CNBIDataHandle&, const StReportResource&, std::string_view time);
