// Tasks on a QV device, with the real database, and northbound files as pm_nbi_export writes them.
#include "adapter_registry/CAdapterFactory.h"
#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_file/testing/format_file.h"
#include "adapters/bulk_file/testing/managed_device.h"
#include "adapters/qv/family.h"
#include "adapters/qv/northbound_writer.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "pm_common/capabilities.h"
#include "pm_common/settings.h"
#include "zarvo_sdk/testing/eventually.h"

#include <gmock/gmock.h>

#include <fstream>
#include <set>

namespace fs = std::filesystem;
using namespace bulk_file;

namespace {

class Qv : public testing::Test {
protected:
    Qv() {
        installation.run(R"(
            INSERT INTO PMS_ADAPTER VALUES (100, 2, 'pm_adapter_qv');
            INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, TASK_TYPE, ATTR_CODE) VALUES (100, 4, 21);
            UPDATE TDT_INDICATOR SET FORMULA = CASE INDICATOR_ID WHEN 1001 THEN '7@' ELSE '9@' END;
            INSERT INTO TDT_INDICATOR_GRP_FILE_TYPE VALUES (7, 21))");
        setCollectorType(EnCollectorType::Bulk);
        writeFormat(installation, "NB_DLM_PNM_CM_TERMINAL_Format.xml", {"1001", "1002"});
        const fs::path plugIns = installation.root / "common/pms/lib";
        fs::create_directories(plugIns);
        fs::create_symlink(PM_BINARY_DIR "/common/pms/lib/pm_nbi_export.so", plugIns / "pm_nbi_export.so");
    }
    ~Qv() override { CAdapterFactory::finalise(); }
    static std::string onDevice(const MibObject& column) { return ManagedDevice::at(column, "1"); }
    static StructResourceData record(const std::string& port, std::vector<StIndicatorValue> values) {
        StructResourceData record;
        record.uDevID = 12;
        record.strResID = "NE=12,PORT=" + port;
        record.strResName = "port " + port;
        record.varMonitorTime = refl::CDateTime(2024, 3, 1, 12, 15, 0, 0, true);
        record.uIndiGroupID = 7;
        record.uGranularity = 15;
        record.lstIndiValue = std::move(values);
        return record;
    }
    // Waits until nothing more is written.
    std::string northboundFile(const std::function<bool(const std::string&)>& isComplete) const {
        std::string text;
        eventually([&] {
            for (const char* folder : {"1215", "1215tmp"}) {
                std::ifstream file(installation.root / "vyk/pms/data/7/15/20240301" / folder /
                                   "PM_IG7_12_15_20240301_1215.csv");
                if (file) text.assign(std::istreambuf_iterator<char>(file), {});
            }
            return isComplete(text);
        });
        return text;
    }

    TestInstallation installation;
};

} // namespace

TEST(QvFamily, ConvertsPeriods) {
    const auto row = [](int attribute, u32 minutes) {
        structBulkDevTypeAttr attributes;
        attributes.attrCode = attribute;
        stCollectionTask task;
        task.ulGranularity = minutes;
        StTaskRow row;
        qv::kFamily.fillRow(row, task, {}, attributes);
        return std::pair(row.mode, row.period);
    };
    for (const auto& [minutes, code] : {std::pair{15u, 1}, {30u, 2}, {60u, 3}, {360u, 5}, {1440u, 5}}) {
        EXPECT_EQ(row(17, minutes), std::pair(2, code)) << minutes;
        EXPECT_EQ(row(21, minutes), std::pair(3, minutes == 360 ? 4 : code)) << minutes;
    }
}

TEST_F(Qv, IsAPlugIn) {
    const ManagedDevice device(installation);
    CDeviceAdaptorInterface* const plugIn = findAdapter({100});
    ASSERT_TRUE(plugIn);
    EXPECT_FALSE(findAdapter({100, ADAPTER_INTER_FACE_TYPE::Utility}));

    _stPMCollectionInfo collection;
    collection.oPMRes.strResID = collection.oCollectionIndex.strResID = "NE=12,PORT=1";
    collection.oPMRes.uNeID = collection.oCollectionIndex.uNeID = 12;
    collection.oCollectionIndex.ulGranularity = 60;
    collection.oCollectionIndex.ulIndiGroupID = 7;
    stCollectionTask task;
    task.ulDevID = 12;
    task.ulGranularity = 60;
    task.ulIndiGroupID = 7;
    task.lstCollection = {std::make_shared<const _stPMCollectionInfo>(collection)};
    for (const u32 id : {1001u, 1002u}) {
        StructIndicatorInfo indicator;
        indicator.ulIndicatorID = id;
        task.vecIndicator.push_back(std::make_shared<const StructIndicatorInfo>(indicator));
    }
    const auto both = std::make_shared<const stCollectionTask>(task);
    task.vecIndicator.pop_back();

    CollectionErrorSet errors;
    ASSERT_EQ(plugIn->ApplyConfigOnDevice({both}, errors), rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileTaskName), "D12_G60_I7");
    EXPECT_EQ(onDevice(zxBulkFileCapItems), "\x01\x40");
    EXPECT_EQ(onDevice(zxBulkFileTaskMode), "3");
    EXPECT_EQ(onDevice(zxBulkFileTaskStatus), "2") << "running";
    EXPECT_EQ(installation.value("SELECT ADAPTER FROM PMS_BULK_DEV_TASK"), "dlm") << "the two share their tasks";
    EXPECT_EQ(plugIn->ModifyConfigOnDevice(std::make_shared<const stCollectionTask>(task),
                                           EnTaskChange::RemoveIndicators, {}),
              rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileCapItems), "\x01\x40") << "a task keeps its indicators";
    EXPECT_EQ(plugIn->DeleteConfigOnDevice({both}, errors), rc::Ok);
    EXPECT_EQ(onDevice(zxBulkFileTaskName), "");
}

// The second record has another indicator, the third one no value.
TEST_F(Qv, WritesAFileForEachPeriod) {
    installation.run("INSERT INTO PMS_CONFIG VALUES ('NBI', 'convertToLocal', '1')");
    qv::CQVBulkNBFileWriter writer(5);
    qv::CQVBulkUtilAdapter adapter(writer);
    EXPECT_TRUE(adapter.isNBFileMode());
    adapter.writeNBFile(record("1", {{.uIndiID = 1001, .uValueType = 2, .strValue = "12.345678"},
                                     {.uIndiID = 1002, .strValue = "12.345678"}}));
    adapter.writeNBFile(record(
        "2", {{.uIndiID = 1003, .strValue = "on"}, {.uIndiID = 1001, .uValueType = 2, .strValue = "-1879048191"}}));
    adapter.writeNBFile(record("3", {{.uIndiID = 1001, .strValue = "`"}, {.uIndiID = 1002}}));
    const std::string early = northboundFile([](const std::string& text) { return text.find("port 2") != text.npos; });
    EXPECT_EQ(early.substr(early.find('\n') + 1),
              "DeviceID,DeviceName,ResourceID,ResourceName,CollectionTime,GranularityPeriod,1001,1002,1003\n"
              "12,\"NE-12\",\"NE=12,PORT=1\",\"port 1\",2024-03-01 12:15:00,15,12.35,12.345678,\n"
              "12,\"NE-12\",\"NE=12,PORT=2\",\"port 2\",2024-03-01 12:15:00,15,,,on\n");

    for (int port = 10; port < 12010; ++port)
        adapter.writeNBFile(record(std::to_string(port), {{.uIndiID = 1002, .strValue = "1"}}));
    const auto rows = [](const std::string& text) { return std::ranges::count(text, '\n') - 2; };
    EXPECT_EQ(rows(northboundFile([&](const std::string& text) { return rows(text) == 12002; })), 12002);
}

TEST_F(Qv, ListsTheFilesOfAllDevices) {
    const fs::path share = installation.root / "share";
    ::setenv("_APP_SHARE_DIR", share.c_str(), 1);
    installation.run(R"(
        INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR)
            VALUES (13, 100, 1, 'NE-13', '127.0.0.2'))");
    CPMSCommonFunctions::SetKwtsConfigValue("NBI", "writerType", "1", "PUBLIC");
    const fs::path list = share / "nbiinterface/20240301/FileList.txt";
    std::set<std::string> names;
    {
        qv::CQVBulkNBFileWriter writer(5);
        for (const u32 device : {12, 13})
            for (const u32 minutes : {15, 60}) {
                StructResourceData data = record("1", {{.uIndiID = 1002, .strValue = "1"}});
                data.uDevID = device;
                data.uGranularity = minutes;
                writer.addMsgToQueue(data);
            }
        eventually([&] {
            std::ifstream file(list);
            for (std::string name; std::getline(file, name);) names.insert(name);
            return names.size() >= 4;
        });
    }
    ::unsetenv("_APP_SHARE_DIR");
    EXPECT_EQ(names.size(), 4u);
}

TEST_F(Qv, StartsWithoutTheWritersLibrary) {
    fs::remove(installation.root / "common/pms/lib/pm_nbi_export.so");
    qv::CQVBulkNBFileWriter writer(1);
    writer.addMsgToQueue(record("1", {}));
    EXPECT_TRUE(findAdapter({100}));
}
