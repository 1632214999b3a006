#include "zarvo_sdk/server_paths.h"

#include "zarvo_sdk/node.h"

#include <cstdlib>
#include <filesystem>

namespace fs = std::filesystem;

namespace {

const fs::path startDirectory = [] {
    std::error_code error;
    return fs::current_path(error);
}();

// Without a closing "/", except for the root of the file system.
fs::path root() {
    std::error_code ignored;
    const std::string named = ns_zarvosdk_wrap::GetEnvValue("PM_ROOT");
    return named.empty() ? fs::read_symlink("/proc/self/exe", ignored).parent_path().parent_path()
                         : (startDirectory / named / "").lexically_normal().parent_path();
}

} // namespace

namespace ns_zarvosdk_wrap {

int GrxGetServerPath(std::string& path, const std::string&, const std::string&) {
    path = root() / "";
    std::error_code ignored;
    return fs::is_directory(path, ignored);
}

int GrxGetRootPath(std::string& path) { return GrxGetServerPath(path); }

int GrxGetResPath(std::string& path) {
    const int found = GrxGetServerPath(path);
    path += ZarvoGetLangType() == 0 ? "res/zh_CN" : "res/en_US";
    return found;
}

std::string GetEnvValue(const std::string& name) {
    const char* value = std::getenv(name.c_str());
    return value ? value : "";
}

} // namespace ns_zarvosdk_wrap

std::string ZarvoGetConfFullPath(const std::string& file) { return root() / "etc" / file; }
