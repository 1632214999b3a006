#pragma once

#include "common/collection_records.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

struct RowUser { // a collection, beside its resource
    u32 ulIndiGroupID = 0, ulGranularity = 0;
    EnCollectionType enColType = EnCollectionType::Data; // the collection's, which its task may not tell
    auto operator<=>(const RowUser&) const = default;
};

inline RowUser userOf(const _stPMCollectionInfo& collection) {
    const structCollectionIndex& index = collection.oCollectionIndex;
    return {index.ulIndiGroupID, index.ulGranularity, index.enColType};
}

// Who needs a task's row on a device, and each resource in it. Several collections can share both: a new one writes
// only what is missing, and the last one takes them away.
template <class Resource> class RowUsers {
public:
    using List = std::vector<Resource>;

    std::unique_lock<std::mutex> lockDevice(u32 devId) { // for a whole request: one at a time on a device
        return std::unique_lock(deviceLock(devId));
    }

    List missing(u32 devId, const std::string& task, const List& resources) const { // to be written
        return select(devId, task, resources, [](const Users* users) { return !users; });
    }
    List usedOnlyBy(const RowUser& user, u32 devId, const std::string& task, const List& resources) const { // to go
        return select(devId, task, resources,
                      [&](const Users* users) { return users && users->size() == 1 && users->contains(user); });
    }

    void add(const RowUser& user, u32 devId, const std::string& task, const List& resources) {
        const std::lock_guard lock(m_lock);
        auto& row = m_rows[{devId, task}];
        for (const Resource& resource : resources) row[resource].insert(user);
    }
    void remove(const RowUser& user, u32 devId, const std::string& task, const List& resources) {
        const std::lock_guard lock(m_lock);
        const auto row = m_rows.find({devId, task});
        if (row == m_rows.end()) return;
        for (const Resource& resource : resources) {
            const auto users = row->second.find(resource);
            if (users != row->second.end() && users->second.erase(user) && users->second.empty())
                row->second.erase(users);
        }
        if (row->second.empty()) m_rows.erase(row);
    }

    std::set<u32> groups(u32 devId, const std::string& task) const { // none: the row goes
        std::set<u32> found;
        const std::lock_guard lock(m_lock);
        if (const auto row = m_rows.find({devId, task}); row != m_rows.end())
            for (const auto& [resource, users] : row->second)
                for (const RowUser& user : users) found.insert(user.ulIndiGroupID);
        return found;
    }

    std::size_t count(u32 devId, const std::string& task) const { // of the resources in it
        const std::lock_guard lock(m_lock);
        const auto row = m_rows.find({devId, task});
        return row != m_rows.end() ? row->second.size() : 0;
    }

private:
    using Users = std::set<RowUser>;

    std::mutex& deviceLock(u32 devId) {
        const std::lock_guard lock(m_lock);
        return m_devices[devId]; // never leaves the map
    }

    template <class Wanted>
    List select(u32 devId, const std::string& task, const List& resources, const Wanted& isWanted) const {
        const std::lock_guard lock(m_lock);
        const auto row = m_rows.find({devId, task});
        List selected;
        std::ranges::copy_if(resources, std::back_inserter(selected), [&](const Resource& resource) {
            if (row == m_rows.end()) return isWanted(nullptr);
            const auto users = row->second.find(resource);
            return isWanted(users != row->second.end() ? &users->second : nullptr);
        });
        return selected;
    }

    mutable std::mutex m_lock;
    std::map<std::pair<u32, std::string>, std::map<Resource, Users>> m_rows; // by device and task
    std::map<u32, std::mutex> m_devices;
};
