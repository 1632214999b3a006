#include "common/host.h"
#include "snmp_collector/SnmpCollAppMgr.h"

int main(int argc, char** argv) {
    prepareHost(StopService);
    return Bootstrap(argc, argv);
}
