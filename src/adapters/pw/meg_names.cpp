/*
 * Finds a resource's MEG name by calling a function in a shared library chosen by the type of its
 * device. getMegId gets the library from getLibrary, which opens it at the first request for a
 * device type and keeps it in m_libraries, then looks up the function and asks it about the one
 * resource. Each failure is logged and ends in an empty string.
 */
#include "adapters/pw/meg_names.h"

#include "common/resource_list_plugin.h"
#include "data_store/resources/lookups.h"
#include "pm_common/devices.h"
#include "pm_common/failure.h"
#include "pm_common/inventory.h"
#include "pm_common/settings.h"
#include "zarvo_sdk/server_paths.h"

#include <algorithm>

#include <dlfcn.h>

namespace pw {

namespace {

// How to list the resources of a device category: the plug-in, by the setting that names it, and the REST service.
constexpr struct ResourceProxy {
    // libraryKey names a setting that holds the library's bare name: the value "abc" leads to
    // "libabc.so" in the directory. Categories may share a library and still differ in restPrefix,
    // as ZOD and KRW do.
    std::string_view category, directory, libraryKey, restPrefix;
} kResourceProxies[] = {
    {"Router", "rtsp/PMSPlugin/common/pms/plugins/pm_server/lib/", "PW_RES_PROXY_DLL", "/rest/ipproxy_router:"},
    {"IP-PTN", "rtsp/PMSPlugin/nemgr/nemgr_ptn/plugins/pm_server/lib/", "PW_RES_PROXY_DLL_PTN", ":"},
    {"ZOD", "rtsp/PMSPlugin/common/pms/plugins/pm_server/lib/", "PW_RES_PROXY_DLL_K8", "/rest/ipproxy_zod:"},
    {"KRW", "rtsp/PMSPlugin/common/pms/plugins/pm_server/lib/", "PW_RES_PROXY_DLL_K8", "/rest/ipproxy_krw:"},
    {"RouterQLT4400", "rtsp/PMSPlugin/common/pms/plugins/pm_server/lib/", "PW_RES_PROXY_DLL", "/rest/ipproxy_router:"},
};

const ResourceProxy* findConfigInPlug(const std::string& tdtName) {
    const auto proxy = std::ranges::find(kResourceProxies, tdtName, &ResourceProxy::category);
    return proxy != std::end(kResourceProxies) ? &*proxy : nullptr;
}

} // namespace

MegNames::Library MegNames::loadPWlibrary(u16 devTypeId) {
    std::string tdtName;
    dao::CSqlSession session;
    if (const u32 code = getTDTNameByDeviceTypeID(devTypeId, tdtName, session)) {
        failure(code,
                "Failed to get the technology development team name for device type: " + std::to_string(devTypeId));
        return {};
    }
    const ResourceProxy* const proxy = findConfigInPlug(tdtName);
    const std::string name = proxy ? CPMSCommonFunctions::getKwtsConfigValue(proxy->libraryKey, "") : "";
    // An unknown category and an empty setting both end here. Past this point the name isn't
    // empty, so proxy can't be null when its directory is read.
    if (name.empty()) {
        LogProcess::Warn("No resource-list plug-in for devices of " + tdtName);
        return {};
    }
    std::string path;
    ns_zarvosdk_wrap::GrxGetServerPath(path);
    path += std::string(proxy->directory) + "lib" + name + ".so";
    // These plug-ins export the same names, so their symbols are kept local.
    void* const handle = ::dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL);
    if (!handle) {
        // dlerror clears the message that it returns, so a second call would give null.
        const char* const reason = ::dlerror();
        failure(rc::Failed, "Failed to open library: " + path + ". detail: " + (reason ? reason : ""));
        return {};
    }
    LogProcess::Info("Loaded library successfully: " + path);
    return {handle, std::string(proxy->restPrefix)};
}

MegNames::Library MegNames::getLibrary(u32 devId) {
    u16 devTypeId = 0;
    if (CDeviceAdapterInterfaces::GetDevTypeIDByDevID(devId, devTypeId) != 0) {
        failure(rc::NotInitialised, "Failed to get the device type information");
        return {};
    }
    // Held while the library is opened, so two threads can't both load it for the same device
    // type. A failed load leaves an entry with a null handle, and the next request tries again.
    // The caller gets a copy, which it can use after the lock is released.
    const std::lock_guard lock(m_lock);
    Library& library = m_libraries[devTypeId];
    if (!library.handle) library = loadPWlibrary(devTypeId);
    return library;
}

std::string MegNames::getMegId(u32 devId, int mainType, int subType, const std::string& resId) {
    constexpr int user = 10, megId = 0;
    const Library library = getLibrary(devId);
    if (!library.handle) {
        LogProcess::Warn("Failed to get the DLL Pointer");
        return {};
    }
    // Set before each request, because one library may serve families with different classes.
    CPMSCommonFunctions::SetRestAndRssClassName(library.restClass);
    // dlsym knows nothing of types: the plug-in must export this exact name with the signature
    // declared here.
    const auto ask = reinterpret_cast<decltype(&getResourceAttribute)>(::dlsym(library.handle, "getResourceAttribute"));
    if (!ask) {
        LogProcess::Warn("Failed to get the Symbol Pointer");
        return {};
    }
    std::list<StResAttrPair> found;
    if (const u64 code = ask(user, {{mainType, subType, resId, 0}}, megId, found)) {
        failure(static_cast<u32>(code), "Get MEGID from TDT faild.");
        return {};
    }
    // Searched from the end, so the last entry for the resource wins.
    const auto last = std::find_if(found.rbegin(), found.rend(), [&](const auto& pair) { return pair.resId == resId; });
    return last != found.rend() ? last->attrValue : std::string();
}

} // namespace pw
