#pragma once

#include "common/collection_records.h"
#include "common/result_codes.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/export.h"

#include <cstdint>
#include <list>

struct StDeviceInfo;

struct stPathParam {
    uint32_t id = 0;
    AutoPassword value; // may be secret
};
using PathParams = std::list<stPathParam>;

// SLA test paths on devices. This library doesn't write any: activation returns rc::SnmpFailed. If the devices already
// run their tests, operators can confirm this by setting "PM"/"SLA_PATHS_ON_DEVICES" to 1.
ZARVO_API Result ActiveSrcPathMib(const StDeviceInfo&, const _stPMCollectionResource&, const structCollectionIndex&,
                                  const PathParams&);
ZARVO_API Result ActiveDestPathMib(const StDeviceInfo&, const _stPMCollectionResource&, const structCollectionIndex&,
                                   const PathParams&);
ZARVO_API Result StartUpPathMib(const StDeviceInfo&, _stPMCollectionResource&, const structCollectionIndex&,
                                EnCollectionStatus, const PathParams&);
ZARVO_API Result StopPathMib(const StDeviceInfo&, const _stPMCollectionResource&, const structCollectionIndex&,
                             const PathParams&);
ZARVO_API Result ModifyPathParam(const StDeviceInfo&, _stPMCollectionResource&, const PathParams&,
                                 const structCollectionIndex&);
ZARVO_API Result DestroyPathMib(const StDeviceInfo&, const _stPMCollectionResource&, const structCollectionIndex&,
                                const PathParams&);
