#pragma once

#include "adapters/bulk_file/period_requests.h"
#include "adapters/kz/family.h"

// Requests for files that nobody makes yet: devices upload what the mending after a start asks for.
namespace kz::CKZDataCollection {

// A request for each device; then the devices are asked for files that the PM server misses.
void processReqToDiffQueue(const CollectTaskSet&, bulk_file::CAsyncRequestProcessor&, CKZDevInfoMgmt&);
void appendToColReqLst(const _StxFtpConfigInfo&, CKZDevInfoMgmt&);

} // namespace kz::CKZDataCollection
