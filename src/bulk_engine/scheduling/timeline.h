#pragma once

#include "common/collection_records.h"

#include <map>
#include <set>
#include <utility>
#include <vector>

// Determines a collection's next time. Collections with the same key are due at the same time.
struct StScheduleKey {
    u32 ulDevID = 0, ulScheduleID = 0, ulGranularity = 0; // minutes
    refl::CDateTime varStartTime, varEndTime;

    StScheduleKey() = default;
    explicit StScheduleKey(const _stPMCollectionInfo& collection)
        : ulDevID(collection.oPMRes.uNeID),
          ulScheduleID(collection.uScheduleID),
          ulGranularity(collection.oCollectionIndex.ulGranularity),
          varStartTime(collection.varStartTime),
          varEndTime(collection.varEndTime) {}
    auto operator<=>(const StScheduleKey&) const = default;
};

// Collections sorted by the time at which they are due. All collections of a key have the same time, so they are stored
// by key.
template <class Time> class Timeline {
public:
    struct Due {
        StScheduleKey key;
        Time time;
    };
    struct ByIndex {
        bool operator()(const CollectionPtr& a, const CollectionPtr& b) const {
            return a->oCollectionIndex < b->oCollectionIndex;
        }
    };
    using Collections = std::set<CollectionPtr, ByIndex>;

    bool contains(const StScheduleKey& key) const { return m_keys.contains(key); }
    const Time& timeOf(const StScheduleKey& key) const { return m_keys.at(key).time; }
    const Collections& collectionsOf(const StScheduleKey& key) const { return m_keys.at(key).collections; }

    // Existing keys keep their time, and existing collections their record.
    void add(const StScheduleKey& key, const Time& time, const std::vector<CollectionPtr>& collections) {
        const auto [entry, isNew] = m_keys.try_emplace(key, Entry{time, {}});
        if (isNew) m_times[time].insert(key);
        entry->second.collections.insert(collections.begin(), collections.end());
    }
    void remove(const CollectionPtr& collection) {
        const auto entry = m_keys.find(StScheduleKey(*collection));
        if (entry == m_keys.end()) return;
        entry->second.collections.erase(collection);
        if (entry->second.collections.empty()) remove(entry->first);
    }
    void remove(StScheduleKey key) {
        leave(m_keys.at(key).time, key);
        m_keys.erase(key);
    }
    // Does nothing if all its collections have been removed in the meantime.
    void move(const StScheduleKey& key, const Time& time) {
        const auto entry = m_keys.find(key);
        if (entry == m_keys.end()) return;
        leave(std::exchange(entry->second.time, time), key);
        m_times[time].insert(key);
    }
    template <class IsDue> std::vector<Due> due(const IsDue& isDue) const { // sorted by time; they are not removed
        std::vector<Due> found;
        for (auto at = m_times.begin(); at != m_times.end() && isDue(at->first); ++at)
            for (const StScheduleKey& key : at->second) found.push_back({key, at->first});
        return found;
    }

private:
    struct Entry {
        Time time;
        Collections collections;
    };
    void leave(const Time& time, const StScheduleKey& key) {
        const auto at = m_times.find(time);
        at->second.erase(key);
        if (at->second.empty()) m_times.erase(at);
    }

    std::map<StScheduleKey, Entry> m_keys;
    std::map<Time, std::set<StScheduleKey>> m_times;
};
