// Creates collections on thousands of access devices: their tasks on the devices, and their rows in the database.
#include "adapter_registry/CAdapterFactory.h"
#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_file/testing/format_file.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"
#include "bulk_engine/uploads/CxFTPConfigInfo.h"
#include "snmp/testing/agent.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <benchmark/benchmark.h>

namespace {

constexpr u32 kDevices = 5000, kGroup = 80313, kDlm = 2390, kKz = 43;

struct Network : TestInstallation {
    Network(u32 deviceType, u32 first, u16 port) {
        const std::string numbers =
                              "WITH RECURSIVE number(n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM number WHERE n < " +
                              std::to_string(kDevices - 1) + ") ",
                          id = std::to_string(first) + " + n";
        std::string community;
        ZARVOAESCipher::encryptEx("public", community);
        run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DETAIL_VERSION, DEV_NAME, IP_ADDR) " +
            numbers + "SELECT " + id + ", " + std::to_string(deviceType) +
            ", 1, 'V1R7', 'NE-' || n, '127.1.' || (n / 250) || '.' || (n % 250 + 1) FROM number;"
            "INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, GET_COMMUNITY, SET_COMMUNITY) " +
            numbers + "SELECT " + id + ", 1, " + std::to_string(port) + ", '" + community + "', '" + community +
            "' FROM number;"
            "INSERT INTO INV_DEV_ACCESS (DEV_ID) " +
            numbers + "SELECT " + id + " FROM number");
        writeFormat(*this, "NB_DLM_DSL_Format.xml", {"8031301", "8031302"});
        FTPAccountIF::SetFTPAccountInfo("PM", {.defaultServerAddress = "127.0.0.1", .rootDirectory = root.string()});
        CxFTPConfigInfo::registerAppWithCollectorForFTP({"PM"});
        setCollectorType(EnCollectorType::Bulk);
    }
};

CollectionList collections(u32 first) {
    CollectionList all;
    for (u32 device = first; device < first + kDevices; ++device) {
        auto record = std::make_shared<_stPMCollectionInfo>();
        record->varStartTime = MIN_VARDBDATE;
        record->varEndTime = MAX_VARDBDATE;
        record->uTmplID = kGroup;
        record->oPMRes.uNeID = record->oCollectionIndex.uNeID = device;
        record->oPMRes.strResID = record->oCollectionIndex.strResID = "NE=" + std::to_string(device) + ",PORT=1";
        record->oPMRes.strMibIndex = record->oCollectionIndex.strMibIndex = "1";
        record->oPMRes.nMainType = 6;
        record->oCollectionIndex.ulIndiGroupID = kGroup;
        record->oCollectionIndex.ulGranularity = 15;
        all.push_back(std::move(record));
    }
    return all;
}

// The goal: 60 seconds, if devices answer after 20 ms.
void setUp(benchmark::State& state, u32 deviceType) {
    const u32 first = deviceType * 10'000; // the process caches devices
    SnmpAgent devices("0.0.0.0");
    devices.put(Vb(Oid(bulk_file::zxBulkFileTableNextIndex.oid), std::int32_t(1)));
    devices.put(Vb(Oid(bulk_file::zxBulkFileTableTaskCount.oid), std::int32_t(0)));
    devices.answerAfter(std::chrono::milliseconds(20));
    const Network network(deviceType, first, devices.port());
    CollectionList wanted = collections(first);
    CollectionErrorSet errors;
    for (auto _ : state)
        if (CCreateBulkTaskStrategy().createInstance(wanted, errors, false) != rc::Ok || !errors.empty())
            state.SkipWithError("collections are missing");
    if (network.value("SELECT COUNT(*) FROM PMS_BULK_DEV_TASK") != std::to_string(kDevices))
        state.SkipWithError("tasks are missing");
    state.SetItemsProcessed(kDevices);
    CAdapterFactory::finalise();
}

} // namespace

BENCHMARK_CAPTURE(setUp, dlm, kDlm)->Iterations(1)->Unit(benchmark::kSecond)->UseRealTime();
BENCHMARK_CAPTURE(setUp, kz, kKz)->Iterations(1)->Unit(benchmark::kSecond)->UseRealTime();

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    std::cout.flush();
    std::_Exit(0); // the adapter's threads are still running
}
