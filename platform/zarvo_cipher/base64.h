/*
 * Converts bytes to Base64 and back with OpenSSL, accepting only one spelling for each value.
 */
#pragma once

#include <openssl/evp.h>

#include <optional>
#include <string>

inline std::string toBase64(const std::string& bytes) {
    // 4 bytes give (4 + 2) / 3 * 4 = 8 characters, and one more for the zero byte that the
    // returned length leaves out.
    std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0'); // with room for the zero byte
    text.resize(EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                                reinterpret_cast<const unsigned char*>(bytes.data()), static_cast<int>(bytes.size())));
    return text;
}

// nullopt unless it is exactly what toBase64 returns.
inline std::optional<std::string> fromBase64(std::string_view text) {
    std::string bytes(text.size() / 4 * 3 + 3, '\0');
    const int size =
        EVP_DecodeBlock(reinterpret_cast<unsigned char*>(bytes.data()),
                        reinterpret_cast<const unsigned char*>(text.data()), static_cast<int>(text.size()));
    if (size < 0) return {};
    // OpenSSL counts padding as bytes: "QQ==" gives 3, of which 1 is real.
    bytes.resize(size - (text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0));
    // Refuses what the decoder tolerates, such as spaces around the text or "QR==", which also
    // decodes to "A".
    if (toBase64(bytes) != text) return {};
    return bytes;
}
