#include "pm_common/nbi_profile.h"

#include "common/nbi_records.h"
#include "installation.h"

#include <fstream>
#include <gtest/gtest.h>

TEST(NorthboundProfile, SettingsAndHeaderTables) {
    const PmInstallation installation;
    installation.run(R"(INSERT INTO PMS_CONFIG VALUES ('NBI', 'pushPort', '2222'), ('NBI', 'keepPeriodCount', 'many'),
        ('NBI', 'pushHost', '10.0.0.1'), ('NBI', 'convertToLocal', '1'), ('NBI', 'shiftBegin', '2026-03-29 01:00:00'))");
    const auto folder = installation.root / "common/vivarevevadu/conf";
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "NB_SYS_Format.xml") << R"(<Format>
        <HEADER><FIELD name="SupplierID" value="Supplier" FieldPos="2"/><FIELD name="NoPosition" value="x"/></HEADER>
        <BODYHEADER><COLUMN name="DeviceID" value="Device" ColPos="1"/></BODYHEADER>
        <ME><COLUMN name="CPU" value="CpuRate" ColPos="5"/></ME></Format>)";

    CNBIConfigData config;
    config.pushRetryCount = 9; // from an earlier use
    CNBIProfileParser::getNBIConfigData(config);
    EXPECT_EQ(config.pushPort, 2222);
    EXPECT_EQ(config.keepPeriodCount, 96); // the setting is not a number, so the default is used
    EXPECT_EQ(config.pushHost, "10.0.0.1");
    EXPECT_EQ(config.pushRetryCount, 0);
    EXPECT_TRUE(config.convertToLocal);
    EXPECT_EQ(config.shiftBegin, refl::CDateTime(2026, 3, 29, 1, 0, 0, 0, true));
    EXPECT_EQ(config.shiftEnd, MAX_VARDBDATE);

    const auto& header = config.mainHeaderFields[EnNBFileType::Sys];
    ASSERT_EQ(header.size(), 1u);
    EXPECT_EQ(header.at("SupplierID").position, 2);
    EXPECT_EQ(header.at("SupplierID").label, "Supplier");
    EXPECT_EQ(config.bodyHeaderColumns[EnNBFileType::Sys].at("DeviceID").label, "Device");
    EXPECT_EQ(config.meEntries[EnNBFileType::Sys].at("CPU").column, "CpuRate");
    EXPECT_FALSE(config.meEntries.contains(EnNBFileType::Provisio));
}
