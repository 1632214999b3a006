/*
 * Starts the collector with its command line unchanged, unless that holds just an instance number:
 * then Bootstrap gets an empty fourth argument as well.
 */
#include "common/host.h"
#include "snmp_collector/SnmpCollAppMgr.h"

int main(int argc, char** argv) {
    explain(argc, argv, R"(snmp-collector [-p NUMBER]
Polls devices by SNMP, as process 3011. If an installation has several collectors, number them from 1.
)");
    prepareHost(StopService);
    if (instanceOf(argc, argv) == 0 || argc > 3) return Bootstrap(argc, argv);
    char more[] = ""; // Bootstrap ignores the number unless another argument follows
    char* arguments[] = {argv[0], argv[1], argv[2], more, nullptr};
    return Bootstrap(4, arguments);
}
