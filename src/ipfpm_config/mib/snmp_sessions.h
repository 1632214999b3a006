#pragma once

#include "ipfpm_config/records.h"

class PPSnmp;
class Pdu;
class SnmpOverQx;
class Vb;

// Sends a request to a device; the answer replaces the PDU. Returns 0, the device's error status, a system code as for
// SNMPv3 reports, or a negative result of the SNMP library.

class SnmpSession { // over UDP
public:
    explicit SnmpSession(const stIPFPMDevInfo&); // the target is created from its SNMP parameters
    int GetNodes(Pdu&);
    int SetNodes(Pdu&);

private:
    int SetupParams(Pdu&); // SNMPv3: sets user, boot counter and security
    int exchange(Pdu&, int (PPSnmp::*request)(Pdu&, const SnmpTarget&));

    StDeviceInfo m_device;
};

class SnmpSessionOverQx { // over the NE channel: through the manager of the device
public:
    explicit SnmpSessionOverQx(const stIPFPMDevInfo& device) : m_device(device) {}
    int GetNodes(Pdu&);
    int SetNodes(Pdu&); // may wait for up to ten minutes

private:
    int exchange(Pdu&, int (SnmpOverQx::*request)(Pdu&, const SnmpTarget&), const SnmpTarget&);

    const stIPFPMDevInfo& m_device;
};

std::string valueForLog(const Vb&); // text is masked, because it may be secret
