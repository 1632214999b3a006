#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

// Checks the key of an SFTP server, which is a raw SSH key blob. On the first connection, `acceptNew` is called with
// its fingerprint; if it returns true, the key is stored in run/known_hosts. A different key from a known server is
// rejected.
bool isTrustedHostKey(const std::string& host, uint16_t port, std::string_view key,
                      const std::function<bool(const std::string& fingerprint)>& acceptNew);
