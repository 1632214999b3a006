#pragma once

#include "adapters/kz/family.h"

// Idle. Requests for files that nobody makes yet: devices upload what the mending after a start asks for.
namespace kz::CKZDataCollection {

// A request for each device; then the devices are asked for files that the PM server misses.
void processReqToDiffQueue(const CollectTaskSet&, CKZAsyncRequestProcessor&, CKZDevInfoMgmt&);
void appendToColReqLst(const _StxFtpConfigInfo&, CKZDevInfoMgmt&);

} // namespace kz::CKZDataCollection
