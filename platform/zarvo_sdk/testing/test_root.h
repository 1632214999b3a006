#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

// A separate directory for a test. It is also the root of an installation: PM_ROOT names it while this object exists.
class TestRoot {
public:
    TestRoot() : path(mkdtemp((std::filesystem::temp_directory_path() / "pm-XXXXXX").string().data())) {
        setenv("PM_ROOT", path.c_str(), 1);
    }
    ~TestRoot() {
        unsetenv("PM_ROOT");
        std::error_code ignored;
        std::filesystem::remove_all(path, ignored);
    }
    TestRoot(const TestRoot&) = delete;
    TestRoot& operator=(const TestRoot&) = delete;
    std::filesystem::path operator/(const std::filesystem::path& name) const { return path / name; }

    const std::filesystem::path path;
};
