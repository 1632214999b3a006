#pragma once

#include "dbgate/testing/installation.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <vector>

// An installation with its northbound files below its root.
class NbiInstallation : public TestInstallation {
public:
    NbiInstallation() { setenv("_APP_SHARE_DIR", (share.string() + "/").c_str(), 1); }
    ~NbiInstallation() { unsetenv("_APP_SHARE_DIR"); }

    const std::filesystem::path share = root / "share", vyk = root / "vyk";
};

inline std::string read(const std::filesystem::path& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

inline void write(const std::filesystem::path& path, const std::string& text = "x") {
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path) << text;
}

// The names below a directory, each with its path from there, sorted; empty directories end in "/".
inline std::vector<std::string> tree(const std::filesystem::path& directory) {
    std::vector<std::string> names;
    if (!std::filesystem::exists(directory)) return names;
    std::error_code deleted; // the service may delete folders at the same time
    for (std::filesystem::recursive_directory_iterator entry(directory, deleted), end; entry != end;
         entry.increment(deleted)) {
        const std::string name = entry->path().lexically_relative(directory);
        if (!entry->is_directory(deleted))
            names.push_back(name);
        else if (std::filesystem::is_empty(entry->path(), deleted))
            names.push_back(name + "/");
    }
    std::sort(names.begin(), names.end());
    return names;
}
