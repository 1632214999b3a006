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
    AutoPassword value; // secrets are among them
};
using PathParams = std::list<stPathParam>;

// SLA test paths on devices. This library writes none and does not claim that it did: activation answers 0x39000489,
// unless the setting "PM"/"SLA_PATHS_ON_DEVICES" is 1, the operator's word that the devices already run their tests.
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
