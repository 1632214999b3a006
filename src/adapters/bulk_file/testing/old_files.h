/*
 * Gives tests a temporary installation with an upload folder and an archive folder. They fill it
 * with files whose times they choose, run the code under test, and then list what is left in a
 * folder or was packed into an archive.
 */
#pragma once

#include "dbgate/testing/installation.h"
#include "typereflect/DateTime.h"

#include <gmock/gmock.h>

#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <sys/stat.h>

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using refl::CDateTime;
using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using testing::UnorderedElementsAre;

// The account that devices use for uploads.
inline const CDateTime now(2023, 12, 18, 11, 37);

class OldFiles : public testing::Test {
protected:
    // The stream is a temporary that closes at the end of its statement, so no late flush can
    // change the time that is set afterwards.
    fs::path write(const fs::path& path, CDateTime changed = now, const std::string& text = "x") const {
        fs::create_directories(path.parent_path());
        std::ofstream(path) << text;
        touch(path, changed);
        return path;
    }
    // A link gets the time itself, not its target.
    static void touch(const fs::path& path, CDateTime changed) {
        const timespec times[] = {{changed.secs(), 0}, {changed.secs(), 0}};
        EXPECT_EQ(::utimensat(AT_FDCWD, path.c_str(), times, AT_SYMLINK_NOFOLLOW), 0);
    }
    // A missing folder gives an empty list.
    static std::vector<std::string> namesIn(const fs::path& directory) {
        std::vector<std::string> names;
        if (fs::exists(directory))
            for (const auto& entry : fs::directory_iterator(directory)) names.push_back(entry.path().filename());
        return names;
    }
    // The line break after each name is cut off, and the exit status of tar shows whether it could
    // read the archive.
    static std::vector<std::string> inArchive(const fs::path& archive) {
        std::vector<std::string> names;
        FILE* pipe = ::popen(("tar -tf " + archive.string()).c_str(), "r");
        char line[256];
        while (std::fgets(line, sizeof line, pipe)) names.emplace_back(line, std::strlen(line) - 1);
        EXPECT_EQ(::pclose(pipe), 0);
        return names;
    }

    const TestInstallation installation;
    const fs::path ftp = installation.root / "ftp", uploads = ftp / "bulk_statistics", archives = ftp / "bulk_tbd";
};
