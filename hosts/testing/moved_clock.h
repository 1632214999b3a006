#pragma once

#include "pm_common/clock.h"

#include <atomic>
#include <fcntl.h>
#include <filesystem>
#include <new>
#include <sys/mman.h>
#include <system_error>
#include <thread>
#include <unistd.h>

// A collector's clock, which tests can put forward. The difference is stored in a file, so that it also works for
// collectors in other processes.
class MovedClock : public CollectClock {
public:
    explicit MovedClock(const std::filesystem::path& file) {
        const int descriptor = ::open(file.c_str(), O_RDWR | O_CREAT, 0600);
        if (descriptor < 0 || ::ftruncate(descriptor, sizeof(Offset)) != 0)
            throw std::system_error(errno, std::generic_category(), file);
        void* const shared = ::mmap(nullptr, sizeof(Offset), PROT_READ | PROT_WRITE, MAP_SHARED, descriptor, 0);
        ::close(descriptor);
        if (shared == MAP_FAILED) throw std::system_error(errno, std::generic_category(), file);
        m_offset = static_cast<Offset*>(shared);
        CollectClock::replace(this);
    }
    ~MovedClock() override {
        CollectClock::replace(nullptr);
        ::munmap(m_offset, sizeof(Offset));
    }
    MovedClock(const MovedClock&) = delete;

    refl::CDateTime now() const override { return CollectClock::now() + std::chrono::milliseconds(*m_offset); }
    std::chrono::steady_clock::time_point steady() const override {
        return CollectClock::steady() + std::chrono::milliseconds(*m_offset);
    }

    void move(std::chrono::seconds by) {
        std::this_thread::sleep_for(std::chrono::milliseconds(200)); // answers in transit get the earlier time
        *m_offset += std::chrono::milliseconds(by).count();
    }
    void moveTo(int minute, int second) { // of the hour; always forward
        const std::tm fields = now().As_tm();
        const int seconds = (minute - fields.tm_min) * 60 + second - fields.tm_sec;
        move(std::chrono::seconds(seconds > 0 ? seconds : seconds + 3600));
    }

private:
    using Offset = std::atomic<std::int64_t>; // milliseconds
    Offset* m_offset;
};
