#pragma once

// The devices and objects of the installation, which the simulated services use for their answers.
#include "asnkit/asnkit.h"
#include "dbgate/dbgate.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"

#include <json/value.h>

#include <set>
#include <vector>

namespace installed {

std::set<u16> neManagers();                               // processes, including the default one
dao::CCursorTable devices(const std::vector<u32>& neIds); // unknown ones are skipped

std::optional<u32> deviceWithAddress(const std::string& ip);

struct ZARVO_API Object {
    std::string resId;
    u32 neId;
    Json::Value attributes;
    std::string text(const char* attribute) const; // "" if it doesn't exist; numbers are converted
};
std::vector<Object> objectsOfDevices(const char* objectClass, const std::vector<u32>& neIds);
ZARVO_API std::vector<Object> objects(const char* objectClass, const std::vector<std::string>& resIds);
std::vector<Object> allObjects(const char* objectClass);

template <class List> std::vector<u32> neIds(const List& list) {
    std::vector<u32> ids;
    for (const auto& ne : list) {
        if constexpr (requires { ne.neID; })
            ids.push_back(ne.neID.asUnsigned());
        else
            ids.push_back(ne.asUnsigned());
    }
    return ids;
}

} // namespace installed
