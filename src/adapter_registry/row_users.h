#pragma once

#include "common/collection_records.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

struct RowUser { // a collection, without its resource
    u32 ulIndiGroupID = 0, ulGranularity = 0;
    // The type of the collection; its task may have a different one.
    EnCollectionType enColType = EnCollectionType::Data;
    auto operator<=>(const RowUser&) const = default;
};

inline RowUser userOf(const _stPMCollectionInfo& collection) {
    const structCollectionIndex& index = collection.oCollectionIndex;
    return {index.ulIndiGroupID, index.ulGranularity, index.enColType};
}

// The collections that use a task's row on a device, and each resource in it. Several collections can share both: a new
// one only adds what is missing, and the last one deletes them.
template <class Resource> class RowUsers {
public:
    using List = std::vector<Resource>;

    // Returns those that must be written.
    List missing(u32 devId, const std::string& task, const List& resources) const {
        return select(devId, task, resources, [](const Users* users) { return !users || users->empty(); });
    }
    // Returns those that can be deleted.
    List usedOnlyBy(const RowUser& user, u32 devId, const std::string& task, const List& resources) const {
        return select(devId, task, resources, [&](const Users* users) {
            return users && (users->empty() || (users->size() == 1 && users->contains(user)));
        });
    }

    bool isUsedBy(const RowUser& user, u32 devId, const std::string& task, const Resource& resource) const {
        return select(devId, task, {resource}, [&](const Users* users) { return users && users->contains(user); })
            .size();
    }

    void add(const RowUser& user, u32 devId, const std::string& task, const List& resources) {
        const std::lock_guard lock(m_lock);
        Row& row = m_rows[{devId, task}];
        for (const Resource& resource : resources)
            if (row.resources[resource].insert(user).second) ++row.groups[user.ulIndiGroupID];
    }
    void remove(const RowUser& user, u32 devId, const std::string& task, const List& resources) {
        const std::lock_guard lock(m_lock);
        const auto found = m_rows.find({devId, task});
        if (found == m_rows.end()) return;
        Row& row = found->second;
        for (const Resource& resource : resources) {
            const auto users = row.resources.find(resource);
            if (users == row.resources.end()) continue;
            if (users->second.erase(user) && --row.groups[user.ulIndiGroupID] == 0)
                row.groups.erase(user.ulIndiGroupID);
            if (users->second.empty()) row.resources.erase(users);
        }
        if (row.resources.empty()) m_rows.erase(found);
    }

    void forget(u32 devId, const std::string& task) {
        const std::lock_guard lock(m_lock);
        m_rows.erase({devId, task});
    }
    // The device may have lost the resource. It must be written if it is needed, and deleted otherwise.
    void doubt(u32 devId, const std::string& task, const Resource& resource) {
        const std::lock_guard lock(m_lock);
        const auto row = m_rows.find({devId, task});
        if (row == m_rows.end()) return;
        for (const RowUser& user : std::exchange(row->second.resources[resource], {}))
            if (--row->second.groups[user.ulIndiGroupID] == 0) row->second.groups.erase(user.ulIndiGroupID);
    }

    std::set<u32> groups(u32 devId, const std::string& task) const { // empty: the row can be deleted
        std::set<u32> found;
        const std::lock_guard lock(m_lock);
        if (const auto row = m_rows.find({devId, task}); row != m_rows.end())
            for (const auto& [group, uses] : row->second.groups) found.insert(found.end(), group);
        return found;
    }
    std::map<std::string, u32> tasksWith(u32 devId, const Resource& resource) const { // each with one of its groups
        std::map<std::string, u32> found;
        const std::lock_guard lock(m_lock);
        for (auto row = m_rows.lower_bound({devId, ""}); row != m_rows.end() && row->first.first == devId; ++row)
            if (const auto users = row->second.resources.find(resource);
                users != row->second.resources.end() && !users->second.empty())
                found.emplace(row->first.second, users->second.begin()->ulIndiGroupID);
        return found;
    }
    List resources(u32 devId, const std::string& task) const { // returns all resources in the row
        List found;
        const std::lock_guard lock(m_lock);
        if (const auto row = m_rows.find({devId, task}); row != m_rows.end())
            for (const auto& [resource, users] : row->second.resources) found.push_back(resource);
        return found;
    }

private:
    using Users = std::set<RowUser>;
    struct Row {
        std::map<Resource, Users> resources;
        std::map<u32, std::size_t> groups; // number of uses of each group
    };

    template <class Wanted>
    List select(u32 devId, const std::string& task, const List& resources, const Wanted& isWanted) const {
        const std::lock_guard lock(m_lock);
        const auto row = m_rows.find({devId, task});
        List selected;
        std::ranges::copy_if(resources, std::back_inserter(selected), [&](const Resource& resource) {
            if (row == m_rows.end()) return isWanted(nullptr);
            const auto users = row->second.resources.find(resource);
            return isWanted(users != row->second.resources.end() ? &users->second : nullptr);
        });
        return selected;
    }

    mutable std::mutex m_lock;
    std::map<std::pair<u32, std::string>, Row> m_rows; // by device and task
};
