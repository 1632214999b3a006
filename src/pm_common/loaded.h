#pragma once

#include "dbgate/dbgate.h"
#include "tracelog/tracelog.h"

#include <atomic>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

using Row = dao::CCursorTable;

// What was read from the databases holds for one installation. A process has one; tests go on with another.
inline const void* currentInstallation() { return &dao::DefaultDBName(); }

// An object of which a process has one, made by whoever needs it first. Threads use such objects until the process
// ends, so their holder is never destroyed: static auto& log = *new OnePerInstallation<Log>;
template <class T> class OnePerInstallation {
public:
    T* made() const {
        const Kept* kept = m_kept.load(std::memory_order_acquire);
        return kept && kept->installation == currentInstallation() ? kept->object.get() : nullptr;
    }
    T& get() {
        return get([] { return std::make_unique<T>(); });
    }
    template <class Make> T& get(const Make& make) { // make() gives a unique_ptr
        if (T* known = made()) return *known;
        std::lock_guard lock(m_lock);
        if (T* known = made()) return *known;
        m_kept.store(&m_all.emplace_back(currentInstallation(), make()), std::memory_order_release);
        return *m_all.back().object; // an earlier one stays for those who use it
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

// Static data, read by whoever needs them first. A failed read is tried again at the next question.
template <class T> class Loaded {
public:
    const T& get(const char* statement, void (*add)(T&, const Row&)) { // without data after a failure
        static const T none;
        const T* const data = read(statement, add);
        return data ? *data : none;
    }
    const T* read(const char* statement, void (*add)(T&, const Row&)) { // null: it has failed
        const void* installation = currentInstallation();
        if (const Kept* kept = m_kept.load(std::memory_order_acquire); kept && kept->installation == installation)
            return &kept->data;
        dao::CSqlSession session;
        dao::CCursorTable rows;
        const auto status = session.Select(statement, dao::no_param, rows);
        if (status.GetErrCode() != 0) {
            LogProcess::Error(static_cast<unsigned>(status.GetErrCode()),
                              std::string(statement) + " failed: " + status.GetErrText());
            return nullptr;
        }
        auto fresh = std::make_unique<Kept>(installation);
        while (rows.FetchNextRow()) add(fresh->data, rows);
        std::lock_guard lock(m_lock);
        m_kept.store(fresh.get(), std::memory_order_release);
        return &m_all.emplace_back(std::move(fresh))->data; // an earlier one stays for those who read it
    }

private:
    struct Kept {
        explicit Kept(const void* of) : installation(of) {}
        const void* const installation;
        T data;
    };
    std::mutex m_lock;
    std::atomic<const Kept*> m_kept = nullptr;
    std::vector<std::unique_ptr<const Kept>> m_all;
};

template <class Map> auto* entryOf(const Map& map, const typename Map::key_type& key) {
    const auto it = map.find(key);
    return it == map.end() ? nullptr : &it->second;
}
