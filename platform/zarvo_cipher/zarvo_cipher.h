#pragma once

#include "zarvo_sdk/export.h"

#include <string>
#include <utility>

// Stored secrets. They are encrypted with the keys in etc/cipher.keys below the server root, which is created on first
// use.
//
// The stored form is the key's number, ":", and the nonce, cipher text and tag of AES-256-GCM in base64. Encrypting the
// same text twice gives different results, so decrypt secrets before comparing them. An empty stored value is the empty
// text. A value that was never encrypted is a failure, not a secret.
class ZARVO_API ZARVOAESCipher { // return 0, or 0x39000003 and an empty result
public:
    static int encryptEx(const std::string& plain, std::string& stored);
    static int decryptEx(const std::string& stored, std::string& plain);
    static int keyTransform(const std::string& stored, std::string& converted); // re-encrypts with the current key
};

namespace CPMSCommonFunctions {
ZARVO_API int encryptPassword(const std::string& plain, std::string& stored);
ZARVO_API int decryptPassword(const std::string& stored, std::string& plain);
ZARVO_API int decryptPasswordRsa(const std::string& received, std::string& plain);
} // namespace CPMSCommonFunctions

class ZARVO_API AutoPassword { // a text that is wiped on destruction
public:
    explicit AutoPassword(std::string text = {}) : m_text(std::move(text)) {}
    AutoPassword(const AutoPassword&) = default;
    AutoPassword& operator=(AutoPassword other) noexcept {
        m_text.swap(other.m_text);
        return *this;
    }
    ~AutoPassword();
    const std::string& text() const { return m_text; }

private:
    std::string m_text;
};

// Decrypts what a client has sent: base64 of one RSA-OAEP block with SHA-256, encrypted with etc/rsa.pub. The private
// key is in etc/rsa.key.
struct ZARVO_API TRsaAlgorithm {
    static int decrypt(const AutoPassword& received, AutoPassword& plain); // 0: done
};
