#pragma once

#include "ipfpm_config/mib/global_settings.h"
#include "ipfpm_config/mib/mib_params.h"
#include "ipfpm_config/records.h"

// Writes the base configuration of a device. Which objects, tells the database; global_settings.h has those of the
// whole device, base_config_values.h puts in the values of the request. What was written before a failure stays.
class CBaseConfMibOperator {
public:
    static CBaseConfMibOperator& getInstance();
    CBaseConfMibOperator();

    // 0, or the result of the first operator item that fails; for the asker it stands in the result record.
    u32 SetBaseConfMib(const stIPFPMDevInfo&, const stIPFPMBaseConfItem&, stIPFPMConfResult&, int scene);

private:
    u32 SetUpMibToDevice(const stIPFPMOperatorItem&, const stIPFPMDevInfo&, int scene, stIPFPMConfResult&);
    u32 SetUpMibToProbe(const stIPFPMOperatorItem&, int scene, stIPFPMConfResult&);
    u32 SetBaseConfMibToDevice(const stIPFPMOperatorItem&, const stIPFPMDevInfo&, int scene);

    const GlobalMibGroups m_globalGroups;
    MibParamCache<stBaseConfParamQuery> m_params;
};
