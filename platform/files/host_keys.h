#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

// Decides about the key that an SFTP server shows, as a raw SSH key blob. Keys are learnt at the first connection, if
// `acceptNew` agrees to the fingerprint, and kept in run/known_hosts; another key of a known server is refused.
bool isTrustedHostKey(const std::string& host, uint16_t port, std::string_view key,
                      const std::function<bool(const std::string& fingerprint)>& acceptNew);
