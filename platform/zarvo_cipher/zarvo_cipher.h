#pragma once

#include "zarvo_sdk/export.h"

#include <string>
#include <utility>

// Stored secrets, all under one key ring: etc/cipher.keys below the server root, which arises on first use.
//
// The stored form is the key's number, ":", and in base64 nonce, cipher text and tag of AES-256-GCM. The same text
// gives another form each time, so compare secrets deciphered. An empty stored value reads as the empty text; a value
// that was never enciphered is a failure, not a secret.
class ZARVO_API ZARVOAESCipher { // 0, or 0x39000003 with the output empty
public:
    static int encryptEx(const std::string& plain, std::string& stored);
    static int decryptEx(const std::string& stored, std::string& plain);
    static int keyTransform(const std::string& stored, std::string& converted); // to the current key
};

namespace CPMSCommonFunctions {
ZARVO_API int encryptPassword(const std::string& plain, std::string& stored);
ZARVO_API int decryptPassword(const std::string& stored, std::string& plain);
ZARVO_API int decryptPasswordRsa(const std::string& received, std::string& plain);
} // namespace CPMSCommonFunctions

class ZARVO_API AutoPassword { // a text that is wiped when it ends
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

// What a client sends enciphered: base64 of one RSA-OAEP block with SHA-256, made with etc/rsa.pub. The private key
// stays beside it in etc/rsa.key.
struct ZARVO_API TRsaAlgorithm {
    static int decrypt(const AutoPassword& received, AutoPassword& plain); // 0: done
};
