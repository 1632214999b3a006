// The bulk collector with a million collections on 20,000 devices: how long it takes to start all tasks when they are
// due, and to find the task that a file belongs to.
#include "adapter_registry/CAdapterFactory.h"
#include "bulk_engine/entry/CCollFWTaskMgr.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "bulk_engine/scheduling/CScheduleTask.h"
#include "bulk_engine/uploads/CxFTPConfigInfo.h"
#include "bulk_engine/uploads/bulk_files.h"
#include "dbgate/testing/installation.h"

#include <atomic>
#include <benchmark/benchmark.h>

namespace {

constexpr u32 kDevices = 20'000, kFirst = 1000, kTemplates = 5, kResources = 10;

struct CountingAdapter : CDeviceAdaptorInterface {
    u32 getPerfData(const CollectTaskSet& given, CDataReportListener&) override {
        tasks += given.size();
        return rc::Ok;
    }
    u32 parseBulkFile(const CollectTaskSet& given, CDataReportListener&, const std::string&) override {
        tasks += given.size();
        return rc::Ok;
    }
    std::atomic<std::size_t> tasks = 0;
} adapter;

void addDevices(const TestInstallation& installation) {
    const std::string ids = "WITH RECURSIVE number(n) AS (SELECT " + std::to_string(kFirst) +
                            " UNION ALL SELECT n + 1 FROM number WHERE n < " + std::to_string(kFirst + kDevices - 1) +
                            ") ";
    installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) " + ids +
                     "SELECT n, 100, 1, 'NE-' || n, '127.0.0.1' FROM number;"
                     "INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT) " +
                     ids + "SELECT n, 1, 1161 FROM number; INSERT INTO INV_DEV_ACCESS (DEV_ID) " + ids +
                     "SELECT n FROM number; INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, PROTOCOL_TYPE) VALUES (100, 3);"
                     "UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 2");
    for (u32 tmpl = 2; tmpl <= kTemplates; ++tmpl)
        installation.run("INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) "
                         "VALUES (" +
                         std::to_string(tmpl) +
                         ", 100, 0, 't'); INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, "
                         "INDICATOR_GRP_ID, INDICATOR_ID) SELECT " +
                         std::to_string(tmpl) +
                         ", PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID FROM PMS_TEMPLATE_INDICATOR WHERE "
                         "MONITOR_TMPL_ID = 1");
}

CollectionList allCollections() {
    CollectionList collections;
    for (u32 device = kFirst; device < kFirst + kDevices; ++device)
        for (u32 number = 0; number < kTemplates * kResources; ++number) {
            auto record = std::make_shared<_stPMCollectionInfo>();
            record->varStartTime = MIN_VARDBDATE;
            record->varEndTime = MAX_VARDBDATE;
            record->uTmplID = 1 + number % kTemplates;
            record->oPMRes.uNeID = record->oCollectionIndex.uNeID = device;
            record->oPMRes.strMibIndex = record->oCollectionIndex.strMibIndex = std::to_string(number);
            record->oPMRes.strResID = "NE=" + std::to_string(device) + ",PORT=" + std::to_string(number);
            record->oCollectionIndex.strResID = record->oPMRes.strResID;
            record->oPMRes.nMainType = 6;
            record->oCollectionIndex.ulIndiGroupID = 7;
            record->oCollectionIndex.ulGranularity = 15;
            collections.push_back(std::move(record));
        }
    return collections;
}

void tick(benchmark::State& state) {
    CScheduleTask& schedule = *CCollFWTaskMgr::getInstance()->getScheduleTask();
    adapter.tasks = 0;
    for (auto _ : state) {
        schedule.processCurrentTimer(refl::CDateTime::Now() + std::chrono::minutes(15));
        schedule.finishCalls();
    }
    state.counters["tasks"] = static_cast<double>(adapter.tasks);
}

void findTask(benchmark::State& state) {
    u32 number = 0;
    for (auto _ : state)
        if (!taskOfFile("D" + std::to_string(kFirst + number++ % kDevices) + "_G15_T3_I7_x"))
            state.SkipWithError("not found");
    state.SetItemsProcessed(state.iterations());
}

} // namespace

int main(int argc, char** argv) {
    const TestInstallation installation;
    addDevices(installation);
    setCollectorType(EnCollectorType::Bulk);
    FTPAccountIF::SetFTPAccountInfo("PM", {.defaultServerAddress = "127.0.0.1", .rootDirectory = "/upload"});
    CxFTPConfigInfo::registerAppWithCollectorForFTP({"PM"});
    for (const auto kind : {ADAPTER_INTER_FACE_TYPE::Config, ADAPTER_INTER_FACE_TYPE::Data})
        CAdapterFactory::getInstance()->registerAdapterInterface(
            {100, kind}, [](ADAPTER_INTER_FACE_TYPE, void*) { return static_cast<void*>(&adapter); });
    {
        CollectionErrorSet errors;
        COperationHandlerTask::createCollection(allCollections(), errors, true);
    }
    benchmark::RegisterBenchmark("tick", tick)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();
    benchmark::RegisterBenchmark("task of a file", findTask);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    std::_Exit(0);
}
