// The K8 adapter: creating tasks on thousands of devices, loading them at the start, and changing one of them.
#include "adapter_registry/CAdapterFactory.h"
#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "adapters/ksl8/adapter_interface.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"
#include "bulk_engine/uploads/CxFTPConfigInfo.h"
#include "dbgate/testing/installation.h"
#include "snmp/testing/agent.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <benchmark/benchmark.h>

namespace {

// The SQL text in Network repeats this number as "n / 50", so both must change together.
constexpr int kOfDevice = 50;

struct Network : TestInstallation { // a task on each device, with 50 interfaces
    explicit Network(int resources) {
        // Begins a statement that can select n from number, with n from 0 to last - 1. The name is
        // valid within one statement, so each INSERT below gets its own copy.
        const auto numbersTo = [](int last) {
            return "WITH RECURSIVE number(n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM number WHERE n < " +
                   std::to_string(last - 1) + ") ";
        };
        // 100,000 resources give 2,000 devices with the IDs 1000 to 2999. The number of resources
        // should be a multiple of kOfDevice, or the last ones belong to a device that isn't
        // entered.
        const std::string devices = numbersTo(resources / kOfDevice);
        // The addresses are in the loopback network, with 250 in each block: n = 251 becomes
        // 127.1.1.2.
        run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) " + devices +
            "SELECT 1000 + n, 7000, 1, 'NE-' || n, '127.1.' || (n / 250) || '.' || (n % 250 + 1) FROM number;"
            "INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT) " +
            devices + "SELECT 1000 + n, 1, 1161 FROM number; INSERT INTO INV_DEV_ACCESS (DEV_ID) " + devices +
            "SELECT 1000 + n FROM number; INSERT INTO PMS_BULK_DEV_TASK (ADAPTER, NE_ID, TASK_INDEX, INDI_GRP, "
            "GRANULARITY) " +
            devices + "SELECT 'ksl8', 1000 + n, 'n1_g15_i100_t0', 7, 15 FROM number");
        // The expression is put in parentheses where it is joined to text, because || binds more
        // tightly than +. Ports are numbered through the whole network, so device 1001 has the
        // ports 50 to 99.
        const std::string all = numbersTo(resources), device = "1000 + n / 50";
        run("INSERT INTO PMS_COLLECTION " + all + "SELECT 'NE=' || (" + device + ") || ',PORT=' || n, 7, 15, 0, '', " +
            device +
            ", 6, 0, '' || n, 1, 1, 1, '2026-01-01 00:00:00', '2036-01-01 00:00:00', 0, 3012, 0 FROM number;"
            "INSERT INTO PMS_KSL8_RES_INFO " +
            all + "SELECT " + device + ", 'n1_g15_i100_t0', '' || n, 0, 0, 'NE=' || (" + device +
            ") || ',PORT=' || n FROM number; INSERT INTO PMS_HOST_NAME " + all + "SELECT 'NE=' || (" + device +
            ") || ',PORT=' || n, " + device + ", 6, 0, 'GigabitEthernet0/3/' || n FROM number");
    }
};

// The goal: 10 seconds.
void load(benchmark::State& state) {
    const Network network(100000);
    for (auto _ : state) {
        ksl8::CKSL8DBInterface database;
        ksl8::CKSL8DevInfoMgmt tasks(database);
        // Checks one device as a sample: all 50 of its resources must have been loaded.
        if (tasks.init() != rc::Ok || tasks.users().resources(1001, "n1_g15_i100_t0").size() != kOfDevice)
            state.SkipWithError("tasks are missing");
    }
    state.SetItemsProcessed(100000);
}

// The time should not depend on the number of resources.
void findAndRemove(benchmark::State& state) {
    const Network network(int(state.range(0)));
    ksl8::CKSL8DBInterface database;
    ksl8::CKSL8DevInfoMgmt tasks(database);
    tasks.init();
    const std::string task = "n1_g15_i100_t0";
    const RowUser user{7, 15};
    const int devices = int(state.range(0)) / kOfDevice;
    // Takes another device in each pass and starts again after the last one, so the lookups are
    // spread over all devices instead of repeating one.
    for (int device = 0; auto _ : state) {
        device = (device + 1) % devices;
        const u32 devId = 1000 + u32(device);
        // The first resource of the device, spelled as Network entered it: device 3 has
        // "NE=1003,PORT=150".
        const ksl8::K8Resource resource{6,
                                        "NE=" + std::to_string(devId) + ",PORT=" + std::to_string(device * kOfDevice)};
        if (tasks.users().usedOnlyBy(user, devId, task, {resource}).empty())
            state.SkipWithError("a resource is missing");
        // The other 49 resources keep the task in use, so its groups must not be empty afterwards.
        // Adding the resource again restores the state that the next pass over this device
        // expects.
        tasks.users().remove(user, devId, task, {resource});
        if (tasks.users().groups(devId, task).empty()) state.SkipWithError("a task is missing");
        tasks.users().add(user, devId, task, {resource});
    }
}

// The objects are created at the first call and shared by all later ones. The pointer is converted
// to the interface before it becomes void*, because it can only be converted back to exactly the
// type it had.
void* adapterOf(ADAPTER_INTER_FACE_TYPE, void*) {
    static ksl8::CKSL8DBInterface database;
    static ksl8::CKSL8DevInfoMgmt tasks(database);
    static ksl8::CKSL8AdapterInterface adapter(tasks);
    return static_cast<CDeviceAdaptorInterface*>(&adapter);
}

// The goal: 60 seconds, if devices answer after 20 ms.
void setUp(benchmark::State& state) {
    // One request to each device, one after the other, would already take 5,000 * 20 ms = 100
    // seconds, so the goal can't be met without working on devices in parallel.
    constexpr u32 devices = 5000;
    SnmpAgent agent("0.0.0.0");
    agent.put(Vb(Oid(bulk_statistics::zxBulkStatEnable.oid), std::int32_t(1)));
    agent.answerAfter(std::chrono::milliseconds(20));
    const Network network(devices * kOfDevice);
    std::string community;
    ZARVOAESCipher::encryptEx("public", community);
    // Keeps the devices that Network entered but removes their tasks, so that each one has to be
    // created. All devices then lead to the port of the one agent.
    network.run("DELETE FROM PMS_COLLECTION; DELETE FROM PMS_KSL8_RES_INFO; DELETE FROM PMS_BULK_DEV_TASK;"
                "UPDATE INV_SNMP_PARA SET PORT = " +
                std::to_string(agent.port()) + ", GET_COMMUNITY = '" + community + "', SET_COMMUNITY = '" + community +
                "'");
    FTPAccountIF::SetFTPAccountInfo("PM",
                                    {.defaultServerAddress = "127.0.0.1", .rootDirectory = network.root.string()});
    CxFTPConfigInfo::registerAppWithCollectorForFTP({"PM"});
    setCollectorType(EnCollectorType::Bulk);
    // 7000 is the device type that Network enters for all devices.
    CAdapterFactory::getInstance()->registerAdapterInterface({7000}, adapterOf);
    CollectionList wanted;
    // One collection for each device is enough to require a task there. The resource is named
    // identically in the record and in its index.
    for (u32 device = 1000; device < 1000 + devices; ++device) {
        _stPMCollectionInfo record;
        record.varStartTime = MIN_VARDBDATE;
        record.varEndTime = MAX_VARDBDATE;
        record.uTmplID = 1;
        record.oPMRes.uNeID = record.oCollectionIndex.uNeID = device;
        record.oPMRes.strResID = record.oCollectionIndex.strResID = "NE=" + std::to_string(device) + ",PORT=1";
        record.oPMRes.strMibIndex = record.oCollectionIndex.strMibIndex = "1";
        record.oPMRes.nMainType = 6;
        record.oCollectionIndex.ulIndiGroupID = 7;
        record.oCollectionIndex.ulGranularity = 15;
        wanted.push_back(std::make_shared<const _stPMCollectionInfo>(std::move(record)));
    }
    CollectionErrorSet errors;
    for (auto _ : state)
        if (CCreateBulkTaskStrategy().createInstance(wanted, errors, false) != rc::Ok || !errors.empty())
            state.SkipWithError("collections are missing");
    // Success of the call isn't enough: the database must also hold one task for each device.
    if (network.value("SELECT COUNT(*) FROM PMS_BULK_DEV_TASK") != std::to_string(devices))
        state.SkipWithError("tasks are missing");
    state.SetItemsProcessed(devices);
}

} // namespace

BENCHMARK(setUp)->Iterations(1)->Unit(benchmark::kSecond)->UseRealTime();
BENCHMARK(load)->Iterations(1)->Unit(benchmark::kSecond)->UseRealTime();
BENCHMARK(findAndRemove)->Arg(5000)->Arg(100000)->Unit(benchmark::kMicrosecond);

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    // _Exit doesn't run destructors and need not flush streams, so the results are written out
    // first.
    std::cout.flush();
    std::_Exit(0); // threads of the engine are still running
}
