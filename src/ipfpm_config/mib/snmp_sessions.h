#pragma once

#include "ipfpm_config/records.h"

class PPSnmp;
class Pdu;
class SnmpOverQx;
class Vb;

// One request to one device; the answer takes the place of the PDU. The result is 0, the status with which the device
// refuses, a system code as for SNMPv3 reports, or a negative result of the SNMP library.

class SnmpSession { // over UDP
public:
    explicit SnmpSession(const stIPFPMDevInfo&); // the target is made from its SNMP parameters
    int GetNodes(Pdu&);
    int SetNodes(Pdu&);

private:
    int SetupParams(Pdu&); // SNMPv3: user, boot counter, security
    int exchange(Pdu&, int (PPSnmp::*request)(Pdu&, const SnmpTarget&));

    StDeviceInfo m_device;
};

class SnmpSessionOverQx { // over the NE channel: through the manager of the device
public:
    explicit SnmpSessionOverQx(const stIPFPMDevInfo& device) : m_device(device) {}
    int GetNodes(Pdu&);
    int SetNodes(Pdu&); // waits up to ten minutes

private:
    int exchange(Pdu&, int (SnmpOverQx::*request)(Pdu&, const SnmpTarget&), const SnmpTarget&);

    const stIPFPMDevInfo& m_device;
};

std::string valueForLog(const Vb&); // texts masked: they may be secrets
