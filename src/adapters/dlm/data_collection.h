#pragma once

#include "adapters/bulk_file/period_requests.h"

namespace dlm {

using bulk_file::CAsyncRequestProcessor;
using CAsyncRequestProcessorForSeg = CAsyncRequestProcessor; // one for six-hour files alone, which nobody makes yet

namespace CDLMDataCollection {

// A request for each device and kind of northbound file.
void processReqToDiffQueue(const CollectTaskSet&, CAsyncRequestProcessor&);

} // namespace CDLMDataCollection
} // namespace dlm
