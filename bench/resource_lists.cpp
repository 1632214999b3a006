// Lists all IP links of a network page by page, as when an operator selects resources.
#include "common/resource_list_plugin.h"
#include "http_forwarder/http_forwarder.h"
#include "pm_common/inventory.h"
#include "resource_proxy/tests/network.h"

#include <benchmark/benchmark.h>
#include <json/value.h>

namespace {

// There are four times as many links as devices: 1000 links need 250 devices.
constexpr int kLinksPerDevice = 4, kAdmin = 1;

struct LargeNetwork : Network {
    explicit LargeNetwork(int links) { // a ring of devices, with a port at each end of a link
        const std::string devices = std::to_string(links / kLinksPerDevice), all = std::to_string(links);
        // Fills N with the numbers from 0 up to, but not including, the limit that each statement
        // appends together with the closing parenthesis.
        const std::string numbers = "WITH RECURSIVE N(I) AS (SELECT 0 UNION ALL SELECT I + 1 FROM N WHERE I + 1 < ";
        const std::string from = "'NE=' || (1000 + I % " + devices + ")",
                          to = "'NE=' || (1000 + (I + 1) % " + devices + ")";
        // walk() expects exactly the links made here, so objects that are already there must go.
        run("DELETE FROM INV_OBJECT");
        run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) " + numbers + devices +
            ") SELECT 1000 + I, 100, 1, 'NE-' || I, '10.0.0.1' FROM N");
        run("INSERT INTO INV_OBJECT (OBJ_CLASS, RES_ID, DEV_ID, ATTRIBUTES) " + numbers + all +
            " * 2) SELECT 'FixedNetworkLTP', 'p' || I, 0, json_object('name', 'GE0/0/' || I, 'portIndex', I, "
            "'IP.addrv4', '192.0.2.1', 'description', 'port ' || I) FROM N");
        // walk() asks for the type 204. The identifiers are padded with zeros, so that they sort
        // as text in the order of their numbers.
        run("INSERT INTO INV_OBJECT (OBJ_CLASS, RES_ID, DEV_ID, ATTRIBUTES) " + numbers + all +
            ") SELECT 'FixedNetworkLink', printf('l%07d', I), 0, json_object('typeId', 204, 'nativeId', 'a:' || I || "
            "':b', "
            "'name', 'link ' || I, 'operateState', 0, 'bandwidth', 100, 'refAEndNE', " +
            from + ", 'aEndME', " + from + ", 'refZEndNE', " + to + ", 'zEndME', " + to +
            ", 'refAEndLTP', 'p' || (2 * I), 'refZEndLTP', 'p' || (2 * I + 1)) FROM N");
    }
};

int g_requests;

void walk(benchmark::State& state) {
    const LargeNetwork network(static_cast<int>(state.range(0)));
    NETP::SetLocalService([](const std::string& method, const std::string& path, const Json::Value& body) {
        ++g_requests;
        return inventory::answer(method, path, body);
    });
    for (auto _ : state) {
        g_requests = 0;
        std::size_t found = 0;
        std::string marker = "0", next;
        // Each call gets the marker of its page and leaves that of the following page in next. The
        // exchange empties next again, so a call that puts nothing there ends the loop.
        for (int limit = 0, total = 0; !marker.empty(); marker = std::exchange(next, "")) {
            std::list<stResourceKeyInfo> page;
            if (getPageResListByResType(kAdmin, {{7340552, 204}}, {}, marker, limit, page, next, total) != 0)
                state.SkipWithError("a page failed");
            found += page.size();
        }
        if (found != static_cast<std::size_t>(state.range(0))) state.SkipWithError("links are missing");
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
    state.SetComplexityN(state.range(0));
    state.counters["requests"] = g_requests;
}

} // namespace

BENCHMARK(walk)
    ->Name("resource_lists/walk through IP links")
    ->Arg(1000)
    ->Arg(10000)
    ->Arg(100000)
    ->Iterations(1)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond)
    ->Complexity(benchmark::oN);

BENCHMARK_MAIN();
