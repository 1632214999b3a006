#pragma once

#include "adapters/kz/family.h"

// Not used yet: requests for files. Devices only upload what is requested after a start.
namespace kz::CKZDataCollection {

// Creates a request for each device; then the devices are asked for files that the PM server is missing.
void processReqToDiffQueue(const CollectTaskSet&, CKZAsyncRequestProcessor&, CKZDevInfoMgmt&);
void appendToColReqLst(const _StxFtpConfigInfo&, CKZDevInfoMgmt&);

} // namespace kz::CKZDataCollection
