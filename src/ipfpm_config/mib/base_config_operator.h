#pragma once

#include "ipfpm_config/mib/global_settings.h"
#include "ipfpm_config/mib/mib_params.h"
#include "ipfpm_config/records.h"

// Writes the base configuration of a device. The database defines the objects; global_settings.h contains those for the
// whole device, and base_config_values.h inserts the values of the request. If a step fails, what was already written
// is kept.
class CBaseConfMibOperator {
public:
    static CBaseConfMibOperator& getInstance();
    CBaseConfMibOperator();

    // 0, or the code of the first operator item that fails; the details are in the result record
    u32 SetBaseConfMib(const stIPFPMDevInfo&, const stIPFPMBaseConfItem&, stIPFPMConfResult&, int scene);

private:
    u32 SetUpMibToDevice(const stIPFPMOperatorItem&, const stIPFPMDevInfo&, int scene, stIPFPMConfResult&);
    u32 SetUpMibToProbe(const stIPFPMOperatorItem&, int scene, stIPFPMConfResult&);
    u32 SetBaseConfMibToDevice(const stIPFPMOperatorItem&, const stIPFPMDevInfo&, int scene);

    const GlobalMibGroups m_globalGroups;
    MibParamCache<stBaseConfParamQuery> m_params;
};
