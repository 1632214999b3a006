#pragma once

#include <memory>
#include <mutex>
#include <utility>

template <class T> using SmartPtr = std::shared_ptr<T>;

// The current version of a record that several threads read. An update never touches a version that is in use.
template <class T> class CSharedRecord {
public:
    explicit CSharedRecord(T first) : m_current(std::make_shared<const T>(std::move(first))) {}

    std::shared_ptr<const T> get() const { // never null
        std::lock_guard lock(m_lock);
        return m_current;
    }
    template <class F> void change(F&& edit) { // edit(T&) runs under the lock, so it should only assign values
        std::shared_ptr<const T> old;          // destroyed after unlocking
        std::lock_guard lock(m_lock);
        auto next = std::make_shared<T>(*m_current);
        edit(*next);
        old = std::exchange(m_current, std::move(next));
    }

private:
    mutable std::mutex m_lock;
    std::shared_ptr<const T> m_current;
};
