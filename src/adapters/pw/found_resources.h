#pragma once

#include "adapters/pw/database.h"

#include <unordered_map>

namespace pw {

// The resources that history files have told of.
class CBulkPWStaticInfo {
public:
    static bool isSupportDiscoverAll(); // devices measure everything: their tasks are taken as they are

    static CBulkPWStaticInfo& getInstance();
    CBulkPWStaticInfo(); // those that are stored

    // Whether it is known. It counts as seen, under the name that it has now.
    bool checkResource(u32 devId, const StResource&, u32 resTypeId);
    void insertResource(u32 devId, const StResource&, u32 resTypeId, bool isSeen);
    void deleteInvalidResource(u32 devId); // those that were not seen since the last call

    // Which resource a line's description means. 0x39000003: not known.
    u32 getResDetailsFromMap(const std::string& description, StResource&) const;
    void insertResDetailsInMap(const std::string& description, const StResource&);
    void deleteResDetailsFromMap(const std::string& resId); // the first of its descriptions

private:
    struct Entry {
        std::string name;
        bool isSeen = false;
    };
    using Types = std::map<u32, Entry>; // of one resource, which most often has one

    std::mutex m_resourceLock;
    std::unordered_map<u32, std::unordered_map<std::string, Types>> m_mapDevResInfo; // by device and resource
    mutable std::mutex m_descriptionLock;
    std::unordered_map<std::string, StResource> m_mapResDescDetails;
};

} // namespace pw
