#include "zarvo_sdk/node.h"
#include "zarvo_sdk/server_paths.h"
#include "zarvo_sdk/testing/test_root.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;
using namespace ns_zarvosdk_wrap;

namespace {

// Settings are read once in a process, so there can only be one test.
TEST(Node, PathsAndSettingsOfAnInstallation) {
    std::string path;
    ASSERT_EQ(GrxGetServerPath(path), 1);
    EXPECT_EQ(path, fs::read_symlink("/proc/self/exe").parent_path().parent_path() / "");

    const TestRoot root;
    setenv("PM_ROOT", (root / "missing").c_str(), 1);
    EXPECT_EQ(GrxGetServerPath(path), 0);
    EXPECT_EQ(path, root / "missing/");

    setenv("PM_ROOT", (root.path.string() + "//").c_str(), 1);
    ASSERT_EQ(GrxGetServerPath(path, "", "rtsp/QZWPMS"), 1);
    EXPECT_EQ(path, root / "");
    EXPECT_EQ(ZarvoGetConfFullPath("zarvo.cfg"), root / "etc/zarvo.cfg");

    fs::create_directory(root / "etc");
    std::ofstream(root / "etc/platform.json")
        << R"({"language": "zh_CN", "cloudNode": false, "restGateway": "https://127.0.0.1:8443/", "log": {"files": 3}})";
    EXPECT_EQ(ZarvoGetLangType(), 0);
    EXPECT_EQ(GrxGetResPath(path), 1);
    EXPECT_EQ(path, root / "res/zh_CN");
    EXPECT_FALSE(IsCloudNode());
    EXPECT_EQ(GetIRBaseURL(), "https://127.0.0.1:8443");
    EXPECT_EQ(NodeSettings()["log"]["files"].asInt(), 3);
}

} // namespace
