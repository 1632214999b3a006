#include "adapter_registry/open_library.h"

#include <fstream>
#include <vector>

#include <dlfcn.h>
#include <link.h>
#include <unistd.h>

namespace {

// Was the file copied in part? The loader would map it all the same, and the process end with SIGBUS.
bool isCut(const std::string& path) {
    std::ifstream file(path, std::ios::binary | std::ios::ate);
    const auto size = static_cast<std::size_t>(file.tellg());
    ElfW(Ehdr) header{};
    file.seekg(0).read(reinterpret_cast<char*>(&header), sizeof header);
    return !file || header.e_shoff + std::size_t{header.e_shnum} * header.e_shentsize > size; // its last part
}

// Empty: the loader has to look further.
std::string pathOf(const std::string& file) {
    void* const program = ::dlopen(nullptr, RTLD_LAZY);
    Dl_serinfo size{};
    ::dlinfo(program, RTLD_DI_SERINFOSIZE, &size);
    std::vector<char> buffer(size.dls_size);
    auto& found = *reinterpret_cast<Dl_serinfo*>(buffer.data());
    found.dls_size = size.dls_size;
    found.dls_cnt = size.dls_cnt;
    ::dlinfo(program, RTLD_DI_SERINFO, &found);
    ::dlclose(program);
    for (unsigned i = 0; i < found.dls_cnt; ++i)
        if (const std::string path = std::string(found.dls_serpath[i].dls_name) + '/' + file;
            ::access(path.c_str(), R_OK) == 0)
            return path;
    return {};
}

} // namespace

void* openLibrary(const std::string& name, std::string& reason) {
    const std::string file = "lib" + name + ".so";
    if (const std::string path = pathOf(file); !path.empty() && isCut(path)) {
        reason = path + " is damaged";
        return nullptr;
    }
    // Its symbols are kept local, because adapters have classes with the same names. All of them are resolved now,
    // because a missing one would end the process when it is called. Never unloaded, because a failed start may leave
    // running threads.
    void* const library = ::dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
    if (!library) {
        const char* error = ::dlerror();
        reason = error ? error : "Failed to load Dll";
    }
    return library;
}
