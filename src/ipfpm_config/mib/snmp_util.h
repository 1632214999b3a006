#pragma once

#include "ipfpm_config/mib/mib_params.h"
#include "ipfpm_config/records.h"

class Pdu;

// Reads and writes MIB objects of one device. Groups go out in the order of their PduSortNum, up to the first that
// fails; an index has no binding of its own, its value stands behind the OIDs of the others.
class CIPFPMSnmpUtil {
public:
    explicit CIPFPMSnmpUtil(const stIPFPMDevInfo&);

    // 0, or a system code; a refusal without one gives 0x39000489
    u32 SetMibPdus(MibGroups);
    u32 GetMibPdus(MibGroups&); // values into DefaultValue

    // Results as those of SnmpSession.
    int GetDevMib(Pdu&);
    int IsInstExist(const stMibParamGroup&); // 0: the row is there; 1: it is not

private:
    int exchange(Pdu&, bool isSet);
    int SetDevMib(const stMibParamGroup&);
    int GetDevMib(stMibParamGroup&);

    const stIPFPMDevInfo m_device;
    const bool m_overNeChannel;
};
