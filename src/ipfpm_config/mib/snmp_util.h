#pragma once

#include "ipfpm_config/mib/mib_params.h"
#include "ipfpm_config/records.h"

class Pdu;

// Reads and writes MIB objects of a device. Groups are sent in the order of their PduSortNum, until one fails. An index
// has no binding; its value is appended to the OIDs of the others.
class CIPFPMSnmpUtil {
public:
    explicit CIPFPMSnmpUtil(const stIPFPMDevInfo&);

    // 0, or a system code; rc::SnmpFailed if a refusal has no specific code
    u32 SetMibPdus(MibGroups);
    u32 GetMibPdus(MibGroups&); // stores the values in DefaultValue

    // These return the same results as SnmpSession.
    int GetDevMib(Pdu&);
    int IsInstExist(const stMibParamGroup&); // 0: the row exists; 1: it doesn't

private:
    int exchange(Pdu&, bool isSet);
    int SetDevMib(const stMibParamGroup&);
    bool isDone(const stMibParamGroup&, bool isRepeated);
    bool hasValues(stMibParamGroup);
    int GetDevMib(stMibParamGroup&);

    const stIPFPMDevInfo m_device;
    const bool m_overNeChannel;
};
