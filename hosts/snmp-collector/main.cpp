#include "common/host.h"
#include "snmp_collector/SnmpCollAppMgr.h"

int main(int argc, char** argv) {
    explain(argc, argv, R"(snmp-collector [-p NUMBER]
Polls devices by SNMP, as process 3011. Several on one installation are numbered from 1 on.
)");
    prepareHost(StopService);
    if (instanceOf(argc, argv) == 0 || argc > 3) return Bootstrap(argc, argv);
    char more[] = ""; // for Bootstrap a number counts only with something behind it
    char* arguments[] = {argv[0], argv[1], argv[2], more, nullptr};
    return Bootstrap(4, arguments);
}
