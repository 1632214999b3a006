#pragma once

#include <array>
#include <map>
#include <mutex>
#include <optional>
#include <string>

struct CipherKey {
    unsigned number;
    std::array<unsigned char, 32> bytes;
};

// A file with one line "number hex-key" for each key, the last one current.
class KeyRing {
public:
    explicit KeyRing(std::string path) : m_path(std::move(path)) {}
    static KeyRing& installation();

    std::optional<CipherKey> current();
    std::optional<CipherKey> find(unsigned number); // reads the file again for a number that it does not know
    bool add();

private:
    bool read(); // with the mutex held

    const std::string m_path;
    std::mutex m_mutex;
    std::map<unsigned, CipherKey> m_keys;
    unsigned m_current = 0; // 0: not read yet
};
