#pragma once

#include "ipfpm_config/mib/mib_params.h"
#include "ipfpm_config/records.h"

// Switches the loss and delay measurement of an instance on and off.
class CPMEnableMibOperator {
public:
    static CPMEnableMibOperator& getInstance();
    CPMEnableMibOperator();

    // On the device, or through the SNCs of its probe. Returns 0, or the reason for the failure.
    u32 SetPMConfMib(const stIPFPMDevInfo&, const stPMEnableItem&, int scene);

private:
    u32 SetUpMibToDevice(const stIPFPMDevInfo&, const stPMEnableItem&, int scene);

    MibParamCache<stPMParamQuery> m_params;
};
