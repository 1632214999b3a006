#pragma once

#include "zarvo_sdk/types.h"

#include <map>
#include <mutex>
#include <string>

namespace pw {

// Gets the names of MEGs from the resource-list plug-in for a device's family. Plug-ins stay open.
class MegNames {
public:
    // Returns "/MEGID=<name>", which may be followed by "/INDEX=…". Empty: unknown.
    std::string getMegId(u32 devId, int mainType, int subType, const std::string& resId);

private:
    struct Library {
        void* handle = nullptr;
        std::string restClass; // the class of the family's objects in the inventory
    };
    Library getLibrary(u32 devId);
    static Library loadPWlibrary(u16 devTypeId);

    std::mutex m_lock;
    std::map<u16, Library> m_libraries; // by device type
};

} // namespace pw
