#pragma once

// The processes on the bus. In a directory that only its owner can enter, each process has a socket and a file that it
// keeps locked while it runs. The lock is released however the process ends.
#include "zarvo_sdk/types.h"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct BusAddress {
    u32 proc = 0, handle = 0;
    // Distinguishes a process from earlier ones at the same address, or from those of other hosts: their public key.
    std::string life;

    static constexpr std::size_t lifeLength = 8, keyLength = 40;
    bool isRemote() const { return life.size() == keyLength; }
    std::string text() const;
    bool operator==(const BusAddress&) const = default;
    static std::optional<BusAddress> parse(std::string_view);
};

class AddressFile {
public:
    AddressFile() = default;
    AddressFile(const std::filesystem::path&, int openFlags);
    AddressFile(AddressFile&& other) noexcept : m_fd(std::exchange(other.m_fd, -1)) {}
    AddressFile& operator=(AddressFile&& other) noexcept {
        std::swap(m_fd, other.m_fd);
        return *this;
    }
    ~AddressFile();

    bool take(const std::string& life); // false: another process has the address
    void announce();                    // marks the process as running
    std::string life() const;           // of the running process; empty: there is none

private:
    int m_fd = -1;
};

class BusDirectory {
public:
    BusDirectory(); // std::system_error: other users could enter the directory

    std::string endpoint(const BusAddress&) const;
    AddressFile open(const BusAddress&) const;    // to check who is running
    AddressFile openOwn(const BusAddress&) const; // to take it
    std::vector<u32> handlesOf(u32 proc) const;   // all that were ever used, in order

private:
    std::filesystem::path m_path;
};
