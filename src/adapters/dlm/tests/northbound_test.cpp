// Northbound files of DLM devices, as systems outside find them.
#include "adapters/bulk_file/testing/format_file.h"
#include "adapters/dlm/northbound_files.h"
#include "pm_common/settings.h"
#include "pm_common/testing/nbi_installation.h"
#include "tracelog/log_capture.h"

#include <gmock/gmock.h>

using namespace bulk_file;
using testing::ElementsAre;
using enum EnNBFileType;

namespace {

class DlmNorthboundFiles : public testing::Test {
protected:
    DlmNorthboundFiles() {
        installation.run("UPDATE INV_DEVICE SET DEV_NAME = 'NE/17', DEV_TYPE_ID = 2390");
        for (const char* kind : {"DSL", "SEGMENT", "CVALN_ETH", "GPON_ONT", "EPON_UNI"})
            writeFormat(installation, "NB_DLM_" + std::string(kind) + "_Format.xml", {"1001", "1002"});
        std::ofstream(installation.root / "common/vivarevevadu/conf/DLM_MAP_DEVICEENUM_OSSVALUE.xml")
            << R"(<MAP><CFG FILETYPE="9"><INDICATOR INDICATORID="1002"><VALUE NEValue="1" OSSValue="up"/></INDICATOR>
                  </CFG></MAP>)";
    }
    void set(const std::string& section, const std::string& key, const std::string& value) {
        CPMSCommonFunctions::SetKwtsConfigValue(section, key, value, "PUBLIC");
    }
    void spread(const std::string& folders) { // over so many
        std::ofstream(installation.root / "folders.cfg") << "DSL_FOLDER_COUNT = " + folders;
        CResourceFileManager::getInstance()->addResourceFile(installation.root / "folders.cfg");
    }
    static StNBDLMData hour(EnNBFileType type, refl::CDateTime end = {2024, 3, 5, 14}) {
        return {.devId = 12, .type = type, .start = end - std::chrono::hours(1), .end = end};
    }
    // Without the time at which it was written.
    std::string content(const std::string& file) const {
        std::string text = read(northbound / file);
        const std::size_t time = text.find("FileCreationTime,");
        return time == std::string::npos ? text : text.erase(time + 17, 14);
    }

    const NbiInstallation installation;
    const std::filesystem::path northbound = installation.share / "nbinterface";
    std::vector<stNBFileGenInfo> written;
    dlm::CGroupBulkNBFileWriter writer{dlm::kNorthboundFiles,
                                       [this](stNBFileGenInfo file) { written.push_back(std::move(file)); }};
};

} // namespace

TEST_F(DlmNorthboundFiles, TellThatAnHourIsOver) {
    dlm::NorthboundFiles::getInstance().generateNBFileForMendedData(12, {2024, 3, 5, 14});
    const std::string name = "ZQK_T4100DWV_NE_17_ETH_05_03_2024_14_00";
    EXPECT_THAT(tree(northbound),
                ElementsAre("DSLAM/", "IL2S/",
                            "PMS_TEMP/DSL/05_03_2024_14_00/ZQK_T4100DWV_NE_17_DSL_05_03_2024_14_00.csv",
                            "PMS_TEMP/FTTP/05_03_2024_14_00/" + name + ".csv"));
    EXPECT_EQ(content("PMS_TEMP/FTTP/05_03_2024_14_00/" + name + ".csv"),
              "FileName," + name +
                  "\nSupplierID,ZQK\nEmsID,T4100DWV\nDeviceID,NE/17\nFileVersionNum,2\nFileCreationTime,\n\n"
                  "DeviceID,MOID,MOType,CollectionEndTime,A1,A2\nEOF\n");
}

TEST_F(DlmNorthboundFiles, LieWhereTheirKindBelongs) {
    installation.run("UPDATE INV_DEVICE SET DEV_NAME = ''");
    spread("5");
    set("PM_COLLECT_CORE", "BASE_DIR_DLM_CVLAN_ETH", installation.share / "fibre");
    for (const EnNBFileType type : {Dsl, Segment, Eth, GponOnt, EponUni})
        EXPECT_TRUE(writer.generateNBFile(hour(type)));
    EXPECT_EQ(written.size(), 5u);
    const std::string time = "05_03_2024_14_00";
    const auto file = [&](const std::string& word) { return time + "/ZQK_T4100DWV_12_" + word + "_" + time + ".csv"; };
    EXPECT_THAT(tree(installation.share),
                ElementsAre("fibre/nbinterface/IL2S/", "fibre/nbinterface/PMS_TEMP/EPON/" + file("EPONUNI"),
                            "fibre/nbinterface/PMS_TEMP/FTTP/" + file("ETH"),
                            "fibre/nbinterface/PMS_TEMP/GPON/" + file("GPONONT"), "fibre/nbinterface/PON/",
                            "nbinterface/DSLAM/",
                            "nbinterface/PMS_TEMP/DSL/" + time + "/3/ZQK_T4100DWV_12_DSL_" + time + ".csv",
                            "nbinterface/PMS_TEMP/SEGMENT/" + time + "/3/ZQK_T4100DWV_12_SEGMENT_" + time + ".csv"));

    spread("0");

    const LogCapture log;
    EXPECT_FALSE(writer.generateNBFile(hour(Xlin))) << "not written here";
    EXPECT_FALSE(writer.generateNBFile(hour(EponOnt)));
    EXPECT_TRUE(log.has("NB_DLM_EPON_ONT_Format.xml")) << "the missing format is named";
}

TEST_F(DlmNorthboundFiles, HaveARowForEachObjectAndPeriod) {
    StNBDLMData data = hour(Eth);
    data.granularity = 30;
    using Values = std::vector<std::string_view>;
    const Values received{"Octets received"}, both{"unknown", "Octets sent", "Octets received"};
    data.objects[{1, 1}] = {{received, {{{"0/1", "PORT", {"5\t0"}}}, {{"0/1", "PORT", {"`"}}}}}};
    data.objects[{1, 2}] = {{both, {std::nullopt, {{"0/2", "PORT", {"9", "1", "7"}}}}},
                            {received, {{{"0/2", "PORT", {}}}}}};
    EXPECT_TRUE(writer.generateNBFile(data));
    const std::string text = content("PMS_TEMP/FTTP/05_03_2024_14_00/ZQK_T4100DWV_NE_17_ETH_05_03_2024_14_00.csv");
    EXPECT_THAT(text, testing::EndsWith("A1,A2\nNE/17,0/1,PORT,130000,50,\nNE/17,0/2,PORT,130000,,\n"
                                        "NE/17,0/2,PORT,133000,7,up\nEOF\n"));

    data.granularity = 0;
    EXPECT_FALSE(writer.generateNBFile(data));
    EXPECT_EQ(content("PMS_TEMP/FTTP/05_03_2024_14_00/ZQK_T4100DWV_NE_17_ETH_05_03_2024_14_00.csv"), text)
        << "the earlier file stays";
}

TEST_F(DlmNorthboundFiles, OfAnEarlierProcessAreTidied) {
    for (const char* file : {"DSL/old/a.csv", "DSL/older/b.csv", "DSL/older/c.csv.1.part", "GPON/old/d.csv",
                             "EPON/old/e.csv", "SEGMENT/old/3/f.csv"})
        write(northbound / "PMS_TEMP" / file);
    set("PM", "GPON_NBI_BULK_FILE", "2");
    for (const EnNBFileType type : {Dsl, Eth, Segment}) EXPECT_TRUE(writer.generateNBFile(hour(type)));
    const std::string time = "05_03_2024_14_00", name = "/ZQK_T4100DWV_12_";
    EXPECT_THAT(tree(northbound / "PMS_TEMP"),
                ElementsAre("DSL/" + time + name + "DSL_" + time + ".csv", "DSL/" + time + "/a.csv",
                            "DSL/" + time + "/b.csv", "EPON/" + time + "/e.csv",
                            "FTTP/" + time + name + "ETH_" + time + ".csv", "GPON/old/d.csv",
                            "SEGMENT/" + time + name + "SEGMENT_" + time + ".csv", "SEGMENT/old/3/f.csv"));
    EXPECT_THAT(content("PMS_TEMP/FTTP/" + time + name + "ETH_" + time + ".csv"),
                testing::HasSubstr("DeviceID,NE/17\nFileVersionNum,2\nFileCreationTime,\n\nDeviceID,DEV_NAME,MOType"));
    EXPECT_EQ(written[2].directory, northbound / "PMS_TEMP/SEGMENT/old/3") << "for the compressor";

    write(northbound / "PMS_TEMP/DSL/later/g.csv");
    EXPECT_TRUE(writer.generateNBFile(hour(Dsl, {2024, 3, 5, 15})));
    EXPECT_TRUE(std::filesystem::exists(northbound / "PMS_TEMP/DSL/later/g.csv")) << "once in a process";
}
