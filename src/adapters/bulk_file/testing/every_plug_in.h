/*
 * Checks that a family's library is found through the database, starts, serves a collection and
 * can be ended. StartsAndEnds runs this same program once for each disabled test, because those
 * need a process in which the library hasn't been started. The disabled tests prepare their
 * settings or a failure first and then share works(), which goes through the whole life of one
 * collection.
 */
#pragma once

#include "adapters/bulk_file/testing/family_installation.h"
#include "pm_common/setting.h"
#include "tracelog/log_capture.h"

#include <fstream>

// Tests of a family's library. It can only be started once in a process, so each test runs in its own. Besides the
// members in every_family.h, a family needs:
//
//       static constexpr const char* kLibrary = "pm_adapter_dlm";
//       static constexpr std::span<const NumberSetting> kSettings = kDlmSettings;
template <class Family> class EveryPlugIn : public FamilyInstallation<Family> {
protected:
    using FamilyInstallation<Family>::installation;

    EveryPlugIn() : FamilyInstallation<Family>(Database::Sqlite) {
        const std::string adapter =
            ", " + std::to_string(static_cast<int>(Family::kCollectorType)) + ", '" + Family::kLibrary + "')";
        // The text closes its own parenthesis, so it completes both rows. The device types 100 and
        // 101 name the same library, and works() expects one adapter object for both.
        installation.run("INSERT INTO PMS_ADAPTER VALUES (100" + adapter + ", (101" + adapter);
        CAdapterFactory::getInstance()->setCollectorType(EnCollectorType::Bulk);
    }
    static CDeviceAdaptorInterface* find(u32 devType) {
        return findAdapter({devType, ADAPTER_INTER_FACE_TYPE::Config, Family::kCollectorType});
    }
    void set(const char* value) const { // for all settings of the adapter
        const auto file = installation.root / "settings.cfg";
        // A setting without a section goes to the file, the others to PMS_CONFIG. The file is
        // opened for appending, so each setting adds a line.
        for (const NumberSetting& setting : Family::kSettings)
            if (setting.section.empty())
                std::ofstream(file, std::ios::app) << setting.key << " = " << value << '\n';
            else
                installation.run("INSERT INTO PMS_CONFIG VALUES ('" + std::string(setting.section) + "', '" +
                                 std::string(setting.key) + "', '" + value + "')");
        CResourceFileManager::getInstance()->addResourceFile(file);
    }
    void works() {
        const ManagedDevice device(installation);
        const LogCapture log;
        ASSERT_TRUE(find(100));
        EXPECT_TRUE(log.has("Initial timer for NB FILE deletion finished!")) << "uploads don't fill the disk";
        EXPECT_EQ(find(101), find(100));
        const CollectionPtr collection = this->collection(7);
        EXPECT_EQ(this->create({collection}), 0u);
        EXPECT_EQ(this->at(bulk_file::zxBulkFileTaskName, 1), "D12_G15_I7");
        EXPECT_EQ(this->remove({collection}), 0u);
        EXPECT_EQ(this->at(bulk_file::zxBulkFileTaskName, 1), "");
        this->end();
    }
};
TYPED_TEST_SUITE_P(EveryPlugIn);

TYPED_TEST_P(EveryPlugIn, StartsAndEnds) {
    for (const char* name : {"Starts", "StartsWithWrongSettings", "StartsAfterAFailure"}) {
        const std::string log = this->installation.root / "log.txt";
        // The filter has no wildcard at its end, so "Starts" doesn't also select
        // "StartsWithWrongSettings". The status is 0 only if the child's tests pass; otherwise its
        // log becomes the failure message.
        const int status = std::system(("exec " + std::filesystem::read_symlink("/proc/self/exe").string() +
                                        " --gtest_also_run_disabled_tests --gtest_filter='*EveryPlugIn*DISABLED_" +
                                        name + "' > " + log + " 2>&1")
                                           .c_str());
        std::ifstream output(log);
        EXPECT_EQ(status, 0) << std::string(std::istreambuf_iterator(output), {});
    }
}
TYPED_TEST_P(EveryPlugIn, DISABLED_Starts) { this->works(); }
TYPED_TEST_P(EveryPlugIn, DISABLED_StartsWithWrongSettings) {
    // Not a number, although these settings are numbers. The adapter must work nevertheless.
    this->set("none");
    this->works();
}
TYPED_TEST_P(EveryPlugIn, DISABLED_StartsAfterAFailure) {
    // Without this table the adapter can't start. The second attempt runs in the same process and
    // must succeed, so the failure may leave nothing behind that prevents it.
    this->installation.run("ALTER TABLE PMS_COLLECTION RENAME TO AWAY");
    EXPECT_FALSE(this->find(100));
    this->installation.run("ALTER TABLE AWAY RENAME TO PMS_COLLECTION");
    this->works();
}

REGISTER_TYPED_TEST_SUITE_P(EveryPlugIn, StartsAndEnds, DISABLED_Starts, DISABLED_StartsWithWrongSettings,
                            DISABLED_StartsAfterAFailure);
