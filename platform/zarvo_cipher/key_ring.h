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

// A file with a line "number hex-key" for each key. The last one is the current key.
class KeyRing {
public:
    KeyRing(); // the installation's
    explicit KeyRing(std::string path) : m_path(std::move(path)) {}
    static KeyRing& installation();

    std::optional<CipherKey> current();
    std::optional<CipherKey> find(unsigned number); // reads the file again if the number is unknown
    bool add();

private:
    bool read(); // the caller must hold the mutex

    const std::string m_path;
    std::mutex m_mutex;
    std::map<unsigned, CipherKey> m_keys;
    unsigned m_current = 0; // 0: not read yet
};
