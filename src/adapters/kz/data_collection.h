#pragma once

#include "adapters/kz/family.h"

// Not used yet: requests for files. Devices only upload what is requested after a start.
namespace kz::CKZDataCollection {

// Creates a request for each device. Then files that the PM server is missing are requested from the devices.
void processReqToDiffQueue(const CollectTaskSet&, CKZAsyncRequestProcessor&, CKZDevInfoMgmt&);
void appendToColReqLst(const _StxFtpConfigInfo&, CKZDevInfoMgmt&);

} // namespace kz::CKZDataCollection
