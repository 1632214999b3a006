#include "dbgate/configuration.h"

#include "dbgate/ProductInterface.h"
#include "dbgate/dbgate.h"
#include "dbgate/pool.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/server_paths.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <dlfcn.h>
#include <list>
#include <mutex>

namespace dao {
namespace {

std::atomic<const Configuration*> current = nullptr;

Configuration readConfiguration() {
    std::map<std::string, refl::CValue> settings;
    if (void* library = dlopen("libpm_dao_interface.so", RTLD_LAZY | RTLD_LOCAL)) {
        const auto entry =
            reinterpret_cast<decltype(&GetProductInterfaceForDBGATE)>(dlsym(library, "GetProductInterfaceForDBGATE"));
        if (auto* product = entry ? entry() : nullptr) product->GetDBConfigMap(settings);
    }
    Configuration result{settings["connection"].AsString(), settings["defaultDBName"].AsString()};
    if (result.connection.empty()) result.connection = ConnectionOfInstallation();
    if (!IsName(result.defaultDBName)) result.defaultDBName = "PMSDB";
    return result;
}

} // namespace

const Configuration& configuration() {
    if (const auto* known = current.load()) return *known;
    static std::mutex mutex;
    // Earlier ones are kept, because callers have references to their texts.
    static auto& all = *new std::list<Configuration>;
    const std::lock_guard lock(mutex);
    if (!current) current = &all.emplace_back(readConfiguration());
    return *current;
}

std::string ConnectionOfInstallation() {
    std::string target = ns_zarvosdk_wrap::GetEnvValue("PM_DATABASE"), root;
    if (!target.empty()) return target;
    ns_zarvosdk_wrap::GrxGetServerPath(root);
    return "sqlite:" + root + "db";
}

void ForgetInstallation() {
    current = nullptr;
    Pool::instance().clear();
}

const std::string& DefaultDBName() { return configuration().defaultDBName; }

} // namespace dao

void impl_dao::CXdaoHelper::LogError(const char* format, ...) {
    char text[1024];
    std::va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    LogProcess::Error(0, text);
}
