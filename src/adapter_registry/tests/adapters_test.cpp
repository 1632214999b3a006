// How adapters are found, with real plug-ins.
#include "adapter_registry/CAdapterDBInterface.h"
#include "adapter_registry/CAdapterFactory.h"
#include "adapter_registry/CDeviceAdapterFactory.h"
#include "adapter_registry/testing/recording_adapter.h"
#include "dbgate/testing/installation.h"
#include "pm_common/settings.h"
#include "snmp/testing/agent.h"
#include "tracelog/log_capture.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

using enum ADAPTER_INTER_FACE_TYPE;

// Each test has an installation of its own: 100 and 101 share one plug-in, 101 also names a
// library that can't be opened, and 102 has another collector type.
class Adapters : public testing::Test {
protected:
    Adapters() {
        installation.run(R"(
            INSERT INTO PMS_ADAPTER (DEV_TYPE_ID, COLLECTOR_TYPE, DLL_NAME) VALUES
                (100, 2, 'pm_recording_adapter'), (101, 2, 'pm_recording_adapter'), (101, 2, 'pm_missing'),
                (102, 3, 'pm_plain_adapter'))");
    }
    // The factory outlives the test, so its adapters are dropped here, while the installation
    // still exists; the next test then loads from its own table.
    ~Adapters() override { CAdapterFactory::finalise(); }

    TestInstallation installation;
    CAdapterFactory& factory = *CAdapterFactory::getInstance();
};

struct Listener : CDataReportListener {
    int processPMData(const std::vector<std::shared_ptr<const StCollectionReport>>&, bool) override { return 0; }
};

} // namespace

TEST_F(Adapters, StartOnFirstUse) {
    const LogCapture log(3);
    ::setenv("PM_RECORDING_ADAPTER_FAILS", "1", 1);
    // A failed start registers nothing and isn't remembered as done, so the lookup after unsetenv
    // tries it again.
    EXPECT_FALSE(findAdapter({100}));
    ::unsetenv("PM_RECORDING_ADAPTER_FAILS");
    CDeviceAdaptorInterface* const adapter = findAdapter({100});
    ASSERT_TRUE(adapter);
    EXPECT_EQ(findAdapter({101, Data}), adapter) << "one object for all kinds and types";
    EXPECT_TRUE(log.has("Failed to open DLL file pm_missing, DevTypeID:101"));

    // Reserved has a creator that returns null, Utility isn't among the plug-in's kinds, 103 has
    // no row, and the last two ask for collector types under which the plug-in doesn't register.
    for (const StAdapterIdentifier& id : {StAdapterIdentifier{100, Reserved},
                                          {100, Utility},
                                          {103, Config},
                                          {100, Config, EnCollectorType::Y1731},
                                          {100, Config, EnCollectorType::None}})
        EXPECT_FALSE(findAdapter(id)) << id.DevTypeId << ' ' << static_cast<int>(id.enAdapterType);

    // The adapter is a static object in its library, so the call below needs the library to stay
    // loaded after finalise.
    CAdapterFactory::finalise();
    CollectionErrorSet errors;
    EXPECT_EQ(adapter->DeleteForExport({}, errors), rc::Ok) << "whoever still works with an adapter goes on";
    factory.initialize(EnCollectorType::Bulk);
    // The rows are gone only after initialize has read them; the lookup works from what is
    // registered.
    installation.run("DELETE FROM PMS_ADAPTER");
    EXPECT_EQ(findAdapter({101}), adapter);
}

// A library that can't be used is named in the log, and the others work.
TEST_F(Adapters, CanBeDamaged) {
    const std::filesystem::path libraries = PM_BINARY_DIR "/lib", cut = libraries / "libpm_cut_adapter.so";
    std::filesystem::copy_file(libraries / "libpm_recording_adapter.so", cut,
                               std::filesystem::copy_options::overwrite_existing);
    // The first 5000 bytes still begin like a library, but the rest that its header refers to is
    // missing.
    std::filesystem::resize_file(cut, 5000);
    // Each of the three fails in its own way: a cut file, a missing function startAsBefore, and no
    // initializeDll. The row of the fixture still supplies the adapter for 100.
    installation.run("INSERT INTO PMS_ADAPTER (DEV_TYPE_ID, COLLECTOR_TYPE, DLL_NAME) VALUES"
                     " (100, 2, 'pm_cut_adapter'), (100, 2, 'pm_unfinished_adapter'), (100, 2, 'pm_plain_adapter')");
    const LogCapture log(3);
    EXPECT_TRUE(findAdapter({100}));
    EXPECT_TRUE(log.has("libpm_cut_adapter.so is damaged"));
    EXPECT_TRUE(log.has("startAsBefore"));
    EXPECT_TRUE(log.has("Failed to get the initialize entry point:pm_plain_adapter"));
    // The checks above are EXPECTs, which don't end the test, so the copy is removed even if one
    // of them fails.
    std::filesystem::remove(cut);
}

// The first lookup loads the plug-ins, and eight threads compete for it. They alternate between
// types 100 and 101, and 8 * 100 successful lookups give 800.
TEST_F(Adapters, AreFoundByManyThreads) {
    std::atomic<int> found = 0;
    {
        // The threads are joined at the end of this block, before the count is read.
        std::vector<std::jthread> threads;
        for (u32 i = 0; i < 8; ++i)
            threads.emplace_back([&, i] {
                for (int round = 0; round < 100; ++round) found += findAdapter({100 + i % 2}) != nullptr;
            });
    }
    EXPECT_EQ(found, 800);
}

// IS_JX_OR_QV chooses one of three libraries for access devices, and only for those.
TEST_F(Adapters, OfAccessDevicesAreChosen) {
    installation.run(R"(
        INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME) VALUES (200, 'MXU', 'ACCESS');
        DELETE FROM PMS_ADAPTER;
        INSERT INTO PMS_ADAPTER (DEV_TYPE_ID, COLLECTOR_TYPE, DLL_NAME) VALUES
            (43, 2, 'pm_adapter_kz'), (100, 2, 'pm_adapter_ksl8'), (200, 2, 'pm_adapter_dlm'),
            (200, 2, 'pm_adapter_qv'), (200, 6, 'pm_adapter_pw'))");
    // Joins the names in the order of loading, without the 10 characters of "pm_adapter", so that
    // "pm_adapter_kz" gives "_kz".
    const auto libraries = [](EnCollectorType type, int choice) {
        std::vector<StAdapaterInfo> adapters;
        std::string names;
        EXPECT_EQ(CAdapterDBInterface::loadAdapterInfoFromDatabase(adapters, type, choice), rc::Ok);
        for (const StAdapaterInfo& adapter : adapters) names += adapter.strDllName.substr(10);
        return names;
    };
    // 0 keeps dlm, 1 keeps qv and 2 keeps neither, while kz and ksl8 belong to other device types
    // and stay. The choice of 1 doesn't drop pw, which is listed for another collector type.
    EXPECT_EQ(libraries(EnCollectorType::Bulk, 0), "_kz_ksl8_dlm");
    EXPECT_EQ(libraries(EnCollectorType::Bulk, 1), "_kz_ksl8_qv");
    EXPECT_EQ(libraries(EnCollectorType::Bulk, 2), "_kz_ksl8");
    EXPECT_EQ(libraries(EnCollectorType::Y1731, 1), "_pw");
    std::vector<StAdapaterInfo> none;
    EXPECT_EQ(CAdapterDBInterface::loadAdapterInfoFromDatabase(none, EnCollectorType::NeChannel, 0), rc::NoRows);

    // 7 and -1 are out of range: they are reported and treated like 0, which gives dlm.
    for (const auto& [value, library, warned] :
         {std::tuple{"7", "dlm", true}, {"-1", "dlm", true}, {"1", "qv", false}}) {
        CPMSCommonFunctions::SetKwtsConfigValue("PM_COLLECT_CORE", "IS_JX_OR_QV", value, "PUBLIC");
        // Without this, initialize would meet the adapters of the previous round instead of
        // loading with the new value.
        CAdapterFactory::finalise();
        const LogCapture log(3);
        factory.initialize(EnCollectorType::Bulk);
        EXPECT_TRUE(log.has(std::string("Loading adapter:pm_adapter_") + library)) << value;
        EXPECT_EQ(log.has("Wrong value configured for IS_JX_OR_QV"), warned);
    }
}

TEST_F(Adapters, CanBePlainFunctions) {
    // The row of 102 has another collector type than the rest, so the factory is set to it before
    // the first lookup.
    factory.setCollectorType(EnCollectorType::Qx);
    const LogCapture log(3);
    CDeviceAdaptorInterface* const adapter = findAdapter({102, Config, EnCollectorType::Qx});
    ASSERT_TRUE(adapter);
    // One missing function doesn't rule out the library: the gap is logged, and only calls of that
    // function fail, as below.
    EXPECT_TRUE(log.has("Failed to get the initialize entry point:ApplyConfigOnDevice"));

    auto task = std::make_shared<stCollectionTask>();
    task->ulDevID = 12;
    Listener listener;
    CollectionErrorSet errors;
    EXPECT_EQ(adapter->getPerfData({task}, listener), 1u);
    EXPECT_EQ(adapter->ApplyConfigOnDevice({task}, errors), rc::Failed);
    // Had the library been called, the result would be 10 + 1 = 11.
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task}, errors), rc::Ok) << "a task without collections isn't asked for";

    const SnmpAgent device;
    // With a collection in the task, the library is called for a device that answers, and 11 comes
    // back.
    installation.run("UPDATE INV_SNMP_PARA SET PORT = " + std::to_string(device.port()));
    task->lstCollection.push_back(std::make_shared<_stPMCollectionInfo>());
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task}, errors), 11u);
}

TEST_F(Adapters, WriteNorthboundFilesOfTheirOwn) {
    struct Writer : CDeviceUtilAdapter {
        bool isNBFileMode() override { return isOn; }
        void writeNBFile(const StructResourceData& record) override { written.push_back(record.strResID); }
        bool isOn = true;
        std::vector<std::string> written;
    };
    // The creator below captures nothing, so it can reach the writer only because this is static.
    static Writer writer;
    factory.registerAdapterInterface({100, Utility}, [](ADAPTER_INTER_FACE_TYPE, void*) {
        return static_cast<void*>(static_cast<CDeviceUtilAdapter*>(&writer));
    });
    ReportList records;
    // Device 77 isn't in the inventory, so no writer is found for its record; the two records
    // after it must still be written.
    for (const auto& [device, resource] : {std::pair{77u, "unknown"}, {12u, "a"}, {12u, "b"}}) {
        records.push_back(std::make_unique<StructResourceData>());
        records.back()->uDevID = device;
        records.back()->strResID = resource;
    }
    BulkCollectorHandlerCallback(records);
    // The mode is asked for again on the second call, which therefore adds nothing: a and b are
    // there once.
    writer.isOn = false;
    BulkCollectorHandlerCallback(records);
    EXPECT_EQ(writer.written, (std::vector<std::string>{"a", "b"}));
}
