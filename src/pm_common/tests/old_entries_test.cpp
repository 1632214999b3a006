#include "dbgate/testing/installation.h"
#include "pm_common/files.h"
#include "pm_common/old_entries.h"
#include "pm_common/tests/server_zone.h"
#include "tracelog/log_capture.h"

#include <gmock/gmock.h>

#include <fstream>

namespace fs = std::filesystem;
using CPMSCommonFunctions::folderBelow;

TEST(OldEntries, DatesInTheirNames) {
    for (const auto& [text, date] : {std::pair{"070424_1200", 20240407},
                                     {"141223.tar.gz", 20231214},
                                     {"310299_1", 19990231},
                                     {"010149_1", 20490101},
                                     {"070424", kNoDay},
                                     {"070424_", kNoDay},
                                     {"321223_1", kNoDay},
                                     {"011323_1", kNoDay},
                                     {"-70424_1", kNoDay},
                                     {"99999999999_1", kNoDay},
                                     {"B_070424_1200", kNoDay},
                                     {"", kNoDay}})
        EXPECT_EQ(dateOf(text), date) << text;
}

TEST(OldEntries, AreDeletedByDate) {
    const auto dayInName = [](const fs::path& path) { return dateOf(path.filename().native()); };
    const TestInstallation installation;
    const fs::path outside = installation.root / "outside", directory = installation.root / "xlin";
    for (const char* name : {"070424_1200", "080424_1200", "notes"}) fs::create_directories(directory / name / "below");
    fs::create_directories(outside / "below");
    fs::create_directory_symlink(outside, directory / "060424_1200");
    deleteOldEntries(directory, 2, dayInName, {2024, 4, 10, 15, 30});
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(directory)) names.push_back(entry.path().filename());
    EXPECT_THAT(names, testing::UnorderedElementsAre("080424_1200", "notes"));
    EXPECT_TRUE(fs::exists(outside / "below")) << "a link is deleted, but not its target";
    {
        const ServerZone zone(kBerlin);
        fs::create_directories(directory / "261024_1200");
        deleteOldEntries(directory, 2, dayInName, {2024, 10, 28, 23, 30});
        EXPECT_TRUE(fs::exists(directory / "261024_1200")) << "one of the days had 25 hours";
    }

    EXPECT_EQ(folderBelow(installation.root, "xlin/notes"), directory / "notes");
    fs::create_directory_symlink(outside, installation.root / "linked");
    for (const char* folder : {"linked", "linked/below", "missing", "xlin/.."})
        EXPECT_EQ(folderBelow(installation.root, folder), "") << folder;
    EXPECT_EQ(folderBelow("", "tmp"), "");

    const OpenFolder open(installation.root, "xlin");
    const fs::path moved = installation.root / "moved";
    fs::rename(directory, moved);
    fs::create_directory_symlink(outside, directory);
    fs::create_directories(outside / "010124_1200");
    fs::create_directories(moved / "010124_1200");
    const LogCapture log;
    deleteOldEntries(open.path(), 2, dayInName, {2024, 10, 28, 23, 30});
    EXPECT_TRUE(log.has("File to be delete: " + (moved / "010124_1200").native()));
    EXPECT_TRUE(fs::exists(outside / "010124_1200")) << "a link came into its place";
    EXPECT_FALSE(fs::exists(moved / "010124_1200"));
}
