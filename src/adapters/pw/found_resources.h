#pragma once

#include "adapters/pw/database.h"

#include <unordered_map>

namespace pw {

// The resources found in history files.
class CBulkPWStaticInfo {
public:
    static bool isSupportDiscoverAll(); // whether devices measure everything, with their own tasks

    static CBulkPWStaticInfo& getInstance();
    CBulkPWStaticInfo(); // loads the stored ones

    // Whether the resource is known. Marks it as seen, and updates its name.
    bool checkResource(u32 devId, const StResource&, u32 resTypeId);
    void insertResource(u32 devId, const StResource&, u32 resTypeId, bool isSeen);
    void deleteInvalidResource(u32 devId); // deletes those that were not seen since the last call

    // Finds the resource for the description of a line. rc::Failed: unknown.
    u32 getResDetailsFromMap(const std::string& description, StResource&) const;
    void insertResDetailsInMap(const std::string& description, const StResource&);
    void deleteResDetailsFromMap(const std::string& resId); // only the first of its descriptions

private:
    struct Entry {
        std::string name;
        bool isSeen = false;
    };
    using Types = std::map<u32, Entry>; // the types of a resource, which usually has one

    std::mutex m_resourceLock;
    std::unordered_map<u32, std::unordered_map<std::string, Types>> m_mapDevResInfo; // by device and resource
    mutable std::mutex m_descriptionLock;
    std::unordered_map<std::string, StResource> m_mapResDescDetails;
};

} // namespace pw
