#pragma once

#include "dbgate/dbgate.h"
#include "tracelog/tracelog.h"

#include <atomic>
#include <deque>
#include <memory>
#include <mutex>
#include <string>

using Row = dao::CCursorTable;

// Data from the databases belongs to one installation. A process has only one, but tests switch between several.
inline const void* currentInstallation() { return &dao::DefaultDBName(); }

// An object that exists once in a process, created on first use. Threads use such objects until the process ends, so
// the holder must never be destroyed: static auto& log = *new OnePerInstallation<Log>;
template <class T> class OnePerInstallation {
public:
    T* made() const {
        const Kept* kept = m_kept.load(std::memory_order_acquire);
        return kept && kept->installation == currentInstallation() ? kept->object.get() : nullptr;
    }
    T& get() {
        return get([] { return std::make_unique<T>(); });
    }
    template <class Make> T& get(const Make& make) { // make() returns a unique_ptr
        if (T* known = made()) return *known;
        std::lock_guard lock(m_lock);
        if (T* known = made()) return *known;
        m_kept.store(&m_all.emplace_back(currentInstallation(), make()), std::memory_order_release);
        return *m_all.back().object; // earlier ones are kept, because threads may still use them
    }

private:
    struct Kept {
        Kept(const void* of, std::unique_ptr<T> one) : installation(of), object(std::move(one)) {}
        const void* const installation;
        const std::unique_ptr<T> object;
    };
    std::mutex m_lock;
    std::atomic<const Kept*> m_kept = nullptr;
    std::deque<Kept> m_all;
};

// Static data that is read on first use. If reading fails, it is repeated on the next use.
template <class T> class Loaded {
public:
    const T& get(const char* statement, void (*add)(T&, const Row&)) { // empty after a failure
        static const T none;
        const T* const data = read(statement, add);
        return data ? *data : none;
    }
    const T* read(const char* statement, void (*add)(T&, const Row&)) { // null: reading failed
        if (const T* known = m_data.made()) return known;
        dao::CSqlSession session;
        dao::CCursorTable rows;
        const auto status = session.Select(statement, dao::no_param, rows);
        if (status.GetErrCode() != 0) {
            LogProcess::Error(static_cast<unsigned>(status.GetErrCode()),
                              std::string(statement) + " failed: " + status.GetErrText());
            return nullptr;
        }
        auto fresh = std::make_unique<T>();
        while (rows.FetchNextRow()) add(*fresh, rows);
        return &m_data.get([&] { return std::move(fresh); });
    }

private:
    OnePerInstallation<T> m_data;
};

template <class Map> auto* entryOf(const Map& map, const typename Map::key_type& key) {
    const auto it = map.find(key);
    return it == map.end() ? nullptr : &it->second;
}
