#include "adapters/ksl8/old_uploads.h"

#include "dbgate/testing/installation.h"
#include "pm_common/tests/fixed_clock.h"
#include "pm_common/tests/server_zone.h"

#include <fstream>
#include <gtest/gtest.h>

using namespace ksl8;
using namespace std::chrono_literals;
using refl::CDateTime;

TEST(OldUploads, AreDeletedAtATimeOfDay) {
    for (const auto& [now, next] : {std::pair{"00:30", "04 01:00"}, {"01:00", "04 01:00"}, {"01:01", "05 01:00"}})
        EXPECT_EQ(getTimeToDelFolder(2, "01:00", CDateTime(2026, 5, 2, std::atoi(now), std::atoi(now + 3)))
                      .AsString("%d %H:%M"),
                  next);
    const ServerZone berlin(kBerlin);
    EXPECT_EQ(getTimeToDelFolder(2, "01:00", CDateTime(2026, 3, 28, 1)).AsString("%d %H:%M"), "30 01:00");
}

// Devices upload into their own folders, which are not deleted.
TEST(OldUploads, AreDeletedWithoutTheDevicesFolders) {
    namespace fs = std::filesystem;
    const TestInstallation installation;
    const fs::path device = installation.root / "up/Bulk_Stat/KSL/12", others = installation.root / "others";
    fs::create_directories(device / "deep");
    fs::create_directories(others / "deep");
    std::ofstream(device / "old.txt") << "x";
    fs::create_directory_symlink(others, device.parent_path() / "13"); // their account may write here
    auto task = std::make_shared<stCollectionTask>();
    FixedClock clock(CDateTime(2027, 5, 4, 1, 10));
    OldUploads uploads;
    uploads.delOldKSL8Directory({task});
    clock.time = CDateTime(2026, 5, 4, 1, 10); // the year was wrong
    uploads.delOldKSL8Directory({task});
    clock.time = clock.now() + 24h * 4;
    uploads.delOldKSL8Directory({task}); // no upload directory is known
    task->oXFtpConfig.strBaseDir = (installation.root / "up/").string();
    std::ofstream(device / "new.txt") << "x";
    fs::last_write_time(device / "new.txt", std::chrono::file_clock::from_sys(
                                                std::chrono::system_clock::from_time_t(clock.now().secs() - 30)));
    uploads.delOldKSL8Directory({task});
    EXPECT_FALSE(fs::exists(device / "old.txt") || fs::exists(device / "deep"));
    EXPECT_TRUE(fs::exists(device / "new.txt")) << "nobody has read it yet";
    EXPECT_TRUE(fs::exists(others / "deep"));
}

TEST(OldUploads, AreNotDeletedAsSoonAsTheyArrive) {
    const TestInstallation installation;
    installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'TMPDIR_DEL_DAYS', '0')");
    const std::filesystem::path device = installation.root / "up/Bulk_Stat/KSL/12";
    std::filesystem::create_directories(device);
    auto task = std::make_shared<stCollectionTask>();
    task->oXFtpConfig.strBaseDir = (installation.root / "up/").string();
    FixedClock clock(CDateTime(2026, 5, 4, 0, 45));
    OldUploads uploads;
    std::string emptied;
    for (int period = 0; period < 200; ++period) {
        std::ofstream(device / "new.txt") << "x";
        uploads.delOldKSL8Directory({task});
        if (is_empty(device)) emptied += clock.now().AsString("%d %H:%M ");
        clock.time = clock.now() + 15min;
    }
    EXPECT_EQ(emptied, "05 01:15 06 01:15 ");
}
