#include "pm_common/sla_paths.h"

#include "pm_common/settings.h"
#include "tracelog/tracelog.h"

namespace {

// The MIB objects for creating a test path on a device are not known, so none is ever created.
uint32_t activated(const structCollectionIndex& index) {
    if (CPMSCommonFunctions::getKwtsConfigIntValueFromDB("PM", "SLA_PATHS_ON_DEVICES", 0) == 1) return rc::Ok;
    LogProcess::Warn("no test path for " + index.strResID +
                     ": set PM/SLA_PATHS_ON_DEVICES to 1 if the devices run their own");
    return rc::SnmpFailed;
}

} // namespace

Result ActiveSrcPathMib(const StDeviceInfo&, const _stPMCollectionResource&, const structCollectionIndex& index,
                        const PathParams&) {
    return activated(index);
}

Result ActiveDestPathMib(const StDeviceInfo&, const _stPMCollectionResource&, const structCollectionIndex& index,
                         const PathParams&) {
    return activated(index);
}

Result StartUpPathMib(const StDeviceInfo&, _stPMCollectionResource&, const structCollectionIndex& index,
                      EnCollectionStatus, const PathParams&) {
    return activated(index);
}

Result ModifyPathParam(const StDeviceInfo&, _stPMCollectionResource&, const PathParams&,
                       const structCollectionIndex& index) {
    return activated(index);
}

// There is nothing to stop, because no path was created.
Result StopPathMib(const StDeviceInfo&, const _stPMCollectionResource&, const structCollectionIndex&,
                   const PathParams&) {
    return rc::Ok;
}

Result DestroyPathMib(const StDeviceInfo&, const _stPMCollectionResource&, const structCollectionIndex&,
                      const PathParams&) {
    return rc::Ok;
}
