#pragma once

#include "ipfpm_config/mib/mib_params.h"
#include "ipfpm_config/records.h"

// Lets a device identify a GTP flow on an interface: begins, asks for the result, ends.
class CIPFPMDetectMibOperator {
public:
    static CIPFPMDetectMibOperator& getInstance();
    CIPFPMDetectMibOperator();

    // For the first interface of the item, on the device or through the SNCs of its probe. 0, or why it failed. A
    // result that is not ready yet is 0, with 0x4007005B in the item.
    u32 SetDetectConfMib(const stIPFPMDevInfo&, stDetectFlowItem&);

private:
    u32 SetUpMibToDevice(const stIPFPMDevInfo&, stDetectFlowItem&);

    MibParamCache<stBaseConfParamQuery> m_params;
};

inline std::string getDirectionText(const stDetectFlowItem& item) {
    return item.oFlowInfo.iDirection == 1 ? "[Forward]" : "[Backward]";
}
