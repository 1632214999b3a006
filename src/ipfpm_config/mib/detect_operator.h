#pragma once

#include "ipfpm_config/mib/mib_params.h"
#include "ipfpm_config/records.h"

// Makes a device identify a GTP flow on an interface: start, query the result, stop.
class CIPFPMDetectMibOperator {
public:
    static CIPFPMDetectMibOperator& getInstance();
    CIPFPMDetectMibOperator();

    // For the first interface of the item, on the device or through the SNCs of its probe. Returns 0, or the reason for
    // the failure. If the result isn't ready yet, 0 is returned, and the item contains rc::FlowNotReady.
    u32 SetDetectConfMib(const stIPFPMDevInfo&, stDetectFlowItem&);

private:
    u32 SetUpMibToDevice(const stIPFPMDevInfo&, stDetectFlowItem&);

    MibParamCache<stBaseConfParamQuery> m_params;
};

inline std::string getDirectionText(const stDetectFlowItem& item) {
    return item.oFlowInfo.iDirection == 1 ? "[Forward]" : "[Backward]";
}
