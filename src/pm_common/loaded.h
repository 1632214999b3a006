#pragma once

#include "dbgate/dbgate.h"
#include "tracelog/tracelog.h"

#include <atomic>
#include <mutex>
#include <string>

using Row = dao::CCursorTable;

// Static data, read by whoever needs them first. A failed read is tried again at the next question.
template <class T> class Loaded {
public:
    const T& get(const char* statement, void (*add)(T&, const Row&)) {
        if (const T* kept = m_kept.load(std::memory_order_acquire)) return *kept;
        static const T none;
        dao::CSqlSession session;
        dao::CCursorTable rows;
        const auto status = session.Select(statement, dao::no_param, rows);
        if (status.GetErrCode() != 0) {
            LogProcess::Error(static_cast<unsigned>(status.GetErrCode()),
                              std::string(statement) + " failed: " + status.GetErrText());
            return none;
        }
        T fresh;
        while (rows.FetchNextRow()) add(fresh, rows);
        std::lock_guard lock(m_lock);
        if (!m_kept.load(std::memory_order_relaxed)) {
            m_value = std::move(fresh);
            m_kept.store(&m_value, std::memory_order_release);
        }
        return m_value;
    }

private:
    std::mutex m_lock;
    std::atomic<const T*> m_kept = nullptr;
    T m_value;
};

template <class Map> auto* entryOf(const Map& map, const typename Map::key_type& key) {
    const auto it = map.find(key);
    return it == map.end() ? nullptr : &it->second;
}
