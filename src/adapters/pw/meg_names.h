#pragma once

#include "zarvo_sdk/types.h"

#include <map>
#include <mutex>
#include <string>

namespace pw {

// Asks the resource-list plug-in of a device's family for the names of its MEGs. A plug-in stays open.
class MegNames {
public:
    // "/MEGID=<name>", or more behind it: "/INDEX=…". Empty: not known.
    std::string getMegId(u32 devId, int mainType, int subType, const std::string& resId);

private:
    struct Library {
        void* handle = nullptr;
        std::string restClass; // under which the family's objects stand in the inventory
    };
    Library getLibrary(u32 devId);
    static Library loadPWlibrary(u16 devTypeId);

    std::mutex m_lock;
    std::map<u16, Library> m_libraries; // by device type
};

} // namespace pw
