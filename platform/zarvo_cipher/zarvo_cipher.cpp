/*
 * Encrypts passwords with AES-256-GCM for storage as "number:base64", where the number names the
 * key in the installation's KeyRing. Encryption uses the current key; decryption looks up the one
 * that is named, so values stay readable after a key change, and keyTransform moves them to the
 * current key. The inner functions return an optional, which result() turns into the return code
 * and the output string.
 */
#include "zarvo_cipher/zarvo_cipher.h"

#include "zarvo_cipher/base64.h"
#include "zarvo_cipher/installation_keys.h"
#include "zarvo_cipher/key_ring.h"
#include "zarvo_sdk/free.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <charconv>
#include <memory>

namespace {

constexpr int kFailed = 0x39000003;
// The Base64 part holds the nonce, the encrypted text and the tag in this order, 28 bytes more
// than the text.
constexpr std::size_t kNonceSize = 12, kTagSize = 16;

unsigned char* bytes(std::string& text, std::size_t from = 0) {
    return reinterpret_cast<unsigned char*>(text.data()) + from;
}

// There is one for each thread and direction, because creating a context takes longer than encrypting a password.
EVP_CIPHER_CTX* context(bool encrypt) {
    // Index 0 decrypts and 1 encrypts. Two threads must not use one context at the same time.
    thread_local std::unique_ptr<EVP_CIPHER_CTX, Free<EVP_CIPHER_CTX_free>> contexts[2];
    auto& context = contexts[encrypt];
    if (!context) {
        context.reset(EVP_CIPHER_CTX_new());
        // Sets only the cipher and the direction. Later calls pass a null cipher and replace just
        // key and nonce.
        EVP_CipherInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, nullptr, nullptr, encrypt);
    }
    return context.get();
}

std::optional<std::string> encrypt(const CipherKey& key, const std::string& plain) {
    std::string sealed(kNonceSize + plain.size() + kTagSize, '\0');
    int size = 0;
    EVP_CIPHER_CTX* const c = context(true);
    // GCM needs a new nonce for every text under the same key; a repeated one would reveal
    // relations between the texts and allow forged tags. The last step puts the tag right behind
    // the encrypted text.
    if (RAND_bytes(bytes(sealed), kNonceSize) != 1 ||
        EVP_EncryptInit_ex(c, nullptr, nullptr, key.bytes.data(), bytes(sealed)) != 1 ||
        EVP_EncryptUpdate(c, bytes(sealed, kNonceSize), &size, reinterpret_cast<const unsigned char*>(plain.data()),
                          static_cast<int>(plain.size())) != 1 ||
        EVP_EncryptFinal_ex(c, bytes(sealed, kNonceSize + plain.size()), &size) != 1 ||
        EVP_CIPHER_CTX_ctrl(c, EVP_CTRL_AEAD_GET_TAG, kTagSize, bytes(sealed, kNonceSize + plain.size())) != 1)
        return {};
    return std::to_string(key.number) + ':' + toBase64(sealed);
}

std::optional<std::string> decrypt(const CipherKey& key, std::string sealed) {
    // Otherwise the subtraction below would wrap round to a huge size.
    if (sealed.size() < kNonceSize + kTagSize) return {};
    std::string plain(sealed.size() - kNonceSize - kTagSize, '\0');
    int size = 0;
    EVP_CIPHER_CTX* const c = context(false);
    // Only the final call compares the tag. Until then the decrypted text may be forged, so it is
    // wiped and not returned if the tag does not fit.
    if (EVP_DecryptInit_ex(c, nullptr, nullptr, key.bytes.data(), bytes(sealed)) != 1 ||
        EVP_DecryptUpdate(c, bytes(plain), &size, bytes(sealed, kNonceSize), static_cast<int>(plain.size())) != 1 ||
        EVP_CIPHER_CTX_ctrl(c, EVP_CTRL_AEAD_SET_TAG, kTagSize, bytes(sealed, kNonceSize + plain.size())) != 1 ||
        EVP_DecryptFinal_ex(c, bytes(plain, plain.size()), &size) != 1) {
        OPENSSL_cleanse(plain.data(), plain.size());
        return {};
    }
    return plain;
}

unsigned keyNumber(const std::string& stored) { // 0: not a stored form
    unsigned number = 0;
    const char* const end = stored.data() + stored.size();
    // from_chars leaves the number at 0 if there are no digits or too many, so "public" and
    // "4294967297:AAAA" both give 0, while "12:AAAA" gives 12.
    const auto at = std::from_chars(stored.data(), end, number).ptr;
    return at != end && *at == ':' ? number : 0;
}

int result(std::optional<std::string> value, std::string& out) {
    // The output is written only here, when the input is no longer needed, so both may be the same
    // string. On failure it is emptied.
    out = value ? std::move(*value) : std::string();
    return value ? 0 : kFailed;
}

} // namespace

int ZARVOAESCipher::encryptEx(const std::string& plain, std::string& stored) {
    const auto key = KeyRing::installation().current();
    return result(key ? encrypt(*key, plain) : std::nullopt, stored);
}

int ZARVOAESCipher::decryptEx(const std::string& stored, std::string& plain) {
    // An empty value counts as an empty password and needs no key.
    if (stored.empty()) return result("", plain);
    const unsigned number = keyNumber(stored);
    const auto key = number ? KeyRing::installation().find(number) : std::nullopt;
    // A number other than 0 implies that there is a colon.
    auto sealed = key ? fromBase64(std::string_view(stored).substr(stored.find(':') + 1)) : std::nullopt;
    return result(sealed ? decrypt(*key, std::move(*sealed)) : std::nullopt, plain);
}

int ZARVOAESCipher::keyTransform(const std::string& stored, std::string& converted) {
    const auto key = KeyRing::installation().current();
    std::string plain;
    // Decrypts even if the key is already current, so that a damaged value is reported and not
    // passed on.
    if (!key || decryptEx(stored, plain) != 0) return result({}, converted);
    // Takes over the plain text and wipes it on return.
    const AutoPassword wiped(std::move(plain));
    // Without a change of key the stored text stays the same, so repeating the conversion does no
    // harm.
    return result(stored.empty() || keyNumber(stored) == key->number ? stored : encrypt(*key, wiped.text()), converted);
}

int CPMSCommonFunctions::encryptPassword(const std::string& plain, std::string& stored) {
    return ZARVOAESCipher::encryptEx(plain, stored);
}

int CPMSCommonFunctions::decryptPassword(const std::string& stored, std::string& plain) {
    return ZARVOAESCipher::decryptEx(stored, plain);
}

int AddCipherKey() { return KeyRing::installation().add() ? 0 : kFailed; }

// The compiler may drop a memset() just before the memory is released, but not this call.
AutoPassword::~AutoPassword() { OPENSSL_cleanse(m_text.data(), m_text.size()); }
