/*
 * Runs the shared suites for families and plug-ins on the KZ family and adds two tests of its own.
 * KzFamily gives the suites its types, settings and library name at compile time. The added tests
 * create and remove collections on a test device and then compare the rows that are left on it, so
 * the order of the steps within a test matters.
 */
#include "adapters/bulk_file/plug_in.h"
#include "adapters/bulk_file/testing/every_family.h"
#include "adapters/bulk_file/testing/every_plug_in.h"
#include "adapters/kz/family.h"
#include "adapters/kz/settings.h"
#include "collect_core/library.h"

namespace {

struct KzFamily : bulk_file::PlugIn<kz::kFamily, kz::CKZDBInterface, kz::CKZDeviceNormalTaskAdapter> {
    static constexpr EnCollectorType kCollectorType = EnCollectorType::Bulk;
    static constexpr const char* kLibrary = "pm_adapter_kz";
    static constexpr std::span<const NumberSetting> kSettings = kKzSettings;
    static void prepare(const TestInstallation&) {}
};
INSTANTIATE_TYPED_TEST_SUITE_P(Kz, EveryFamily, KzFamily);
INSTANTIATE_TYPED_TEST_SUITE_P(Kz, EveryPlugIn, KzFamily);
using KzDevices = EveryFamily<KzFamily>;

} // namespace

// A row that was created before the device could distinguish types continues for all of them.
TEST_F(KzDevices, HaveARowForEachTypeIfTheirReleaseSupportsTypes) {
    const ManagedDevice device(installation);
    const auto upgradeTo = [&](const std::string& release) {
        installation.run("UPDATE INV_DEVICE SET DETAIL_VERSION = '" + release + "'");
        // Drops what is stored about device 12, so that the release just written to the database
        // is read.
        CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
    };
    const CollectionPtr first = collection(7), second = otherType(2, 15);
    upgradeTo("V1E520");
    EXPECT_EQ(create({first}), 0u);
    upgradeTo("V1E523");
    restart();
    EXPECT_EQ(create({second}), 0u);
    // The second type has joined the old row instead of getting its own.
    EXPECT_EQ(rows(), one);
    EXPECT_EQ(remove({first, second}), 0u);
    EXPECT_EQ(rows(), none);
    // No old row is left to continue, so each type now gets a row, and the second name has a
    // suffix for its type.
    EXPECT_EQ(create({first, second}), 0u);
    EXPECT_EQ(rows(), (Rows{{1, "D12_G15_I7"}, {2, "D12_G15_I7_6_2"}}));
    EXPECT_EQ(remove({first, second}), 0u);
    EXPECT_EQ(rows(), none);
}

TEST_F(KzDevices, MeasureTheIndicatorsOfTheirCollections) {
    // Optional, so that it can be replaced by an empty device later in the test. It has room for
    // one row, which all collections must share.
    std::optional<ManagedDevice> device(std::in_place, installation, "--rows 1");
    const std::string ofRow = std::string(bulk_file::zxBulkFileIndicatorRowStatus) + ".1";
    // Lists the indicators that have a row on the device: "13" would mean the first and the third.
    const auto measured = [&] {
        std::string indicators;
        for (int indicator = 1; indicator <= 3; ++indicator)
            if (!at({ofRow, SnmpSyntax::Integer32}, indicator).empty()) indicators += std::to_string(indicator);
        return indicators;
    };
    // The restart makes the test continue with what the database holds, not with what was in
    // memory.
    const auto changeTemplate = [&](const char* change) {
        installation.run(change);
        EXPECT_EQ(updateTempateInfo(1), rc::Ok);
        restart();
    };
    // Leaves group 7 with its first indicator only.
    changeTemplate("DELETE FROM PMS_TEMPLATE_INDICATOR WHERE INDICATOR_ID = 1002");
    EXPECT_EQ(create({collection(7)}), 0u);
    EXPECT_EQ(measured(), "1");
    changeTemplate("INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, "
                   "INDICATOR_ID) VALUES (1, 100, 7, 1002)");
    EXPECT_EQ(measured(), "1") << "until the next collection";
    // Another collection joins the row. isCounted() is false, so the device is asked what it has,
    // and the new indicator is added.
    EXPECT_EQ(create({collection(7, 2)}), 0u);
    EXPECT_EQ(measured(), "12");
    EXPECT_EQ(at({std::string(bulk_file::zxBulkFileResIfIndex) + ".1", SnmpSyntax::Octets}, 1), "77");
    // Group 8 adds the third indicator to the same row.
    EXPECT_EQ(create({collection(8)}), 0u);
    EXPECT_EQ(measured(), "123");
    // Destroys the old device before the new one starts, so all rows are gone while the database
    // still has the tasks.
    device.emplace(installation, "--rows 1");
    EXPECT_EQ(measured(), "") << "a reset";
    // Only group 8 is requested, but the indicators of group 7 have to come back as well.
    EXPECT_EQ(create({collection(8)}), 0u);
    EXPECT_EQ(measured(), "123") << "for both groups";
    // The other collection of group 7 still needs its indicators, so nothing may disappear yet.
    EXPECT_EQ(remove({collection(7)}), 0u);
    EXPECT_EQ(measured(), "123");
    // This was the last collection of group 7. Its indicators go, and the third stays for group 8.
    EXPECT_EQ(remove({collection(7, 2)}), 0u);
    EXPECT_EQ(measured(), "3");
}
