#pragma once

#include "adapters/bulk_file/period_requests.h"

namespace dlm::CDLMDataCollection {

// A request for each device and kind of northbound file.
void processReqToDiffQueue(const CollectTaskSet&, bulk_file::CAsyncRequestProcessor&);

} // namespace dlm::CDLMDataCollection
