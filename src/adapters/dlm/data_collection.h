#pragma once

#include "adapters/bulk_file/period_requests.h"

namespace dlm {

using bulk_file::CAsyncRequestProcessor;
// A separate one for six-hour files, which are not created yet.
using CAsyncRequestProcessorForSeg = CAsyncRequestProcessor;

namespace CDLMDataCollection {

// Creates a request for each device and kind of northbound file.
void processReqToDiffQueue(const CollectTaskSet&, CAsyncRequestProcessor&);

} // namespace CDLMDataCollection
} // namespace dlm
