#pragma once

#include "common/nbi_writer.h"
#include "dbgate/testing/installation.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <iterator>
#include <thread>

// An installation whose northbound files lie below its root.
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
    for (const auto& entry : std::filesystem::recursive_directory_iterator(directory)) {
        const std::string name = entry.path().lexically_relative(directory);
        if (!entry.is_directory())
            names.push_back(name);
        else if (std::filesystem::is_empty(entry))
            names.push_back(name + "/");
    }
    std::sort(names.begin(), names.end());
    return names;
}

inline bool waitFor(const std::function<bool()>& condition) {
    for (int i = 0; i < 2000 && !condition(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return condition();
}

inline std::string output(const std::string& command) {
    std::string text;
    FILE* pipe = ::popen(command.c_str(), "r");
    for (int c; (c = std::fgetc(pipe)) != EOF;) text += static_cast<char>(c);
    return ::pclose(pipe) == 0 ? text : "failed";
}

// Group 12, device 5, 15 minutes.
inline CNBIDataHandle dataSet(int deviceId = 5, refl::CDateTime time = {2024, 3, 1, 12, 15}) {
    CNBIDataHandle data;
    data.headText = "H";
    data.headSuffix = "S";
    data.titleLine = "DeviceID,1001\n";
    data.collectionTime = data.fileTime = time;
    data.groupId = 12;
    data.granularity = 15;
    data.deviceId = deviceId;
    return data;
}
