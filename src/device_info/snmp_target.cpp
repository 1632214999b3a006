#include "device_info/snmp_target.h"

SnmpTarget makeSnmpTarget(const stDevSNMPPara& para, const std::string& ip) {
    const UdpAddress address(ip, static_cast<u16>(para.iPortNum));
    SnmpTarget target = para.iVersion == version3 ? SnmpTarget(UTarget(address)) : SnmpTarget(CTarget(address));
    target.set_version(para.iVersion);
    target.set_timeout(para.usTimeout * 100);
    target.set_retry(para.usRetries);
    if (para.iVersion == version3) {
        target.set_engine_id(para.engineId);
        target.set_security_name(para.strUserName);
    } else {
        target.set_readcommunity(para.strGetCommunity);
        target.set_writecommunity(para.strSetCommunity);
    }
    return target;
}
