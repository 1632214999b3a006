/*
 * Decrypts secrets that clients have encrypted with the public RSA key of the installation. The
 * private key is read, or made, when first needed and then kept for the life of the process; the
 * public one is written beside it for the clients. A received text passes from Base64 through OAEP
 * into an AutoPassword. If a step fails, the output is emptied and kFailed returned.
 */
#include "tracelog/tracelog.h"
#include "zarvo_cipher/base64.h"
#include "zarvo_cipher/installation_keys.h"
#include "zarvo_cipher/key_file.h"
#include "zarvo_cipher/key_ring.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/free.h"
#include "zarvo_sdk/server_paths.h"

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/rsa.h>

#include <memory>
#include <mutex>

namespace {

constexpr int kFailed = 0x39000003;
constexpr int kKeyBits = 3072;

using Key = std::unique_ptr<EVP_PKEY, Free<EVP_PKEY_free>>;
using Context = std::unique_ptr<EVP_PKEY_CTX, Free<EVP_PKEY_CTX_free>>;
using Memory = std::unique_ptr<BIO, Free<BIO_free>>;

template <class Write> std::string pem(const Write& write) {
    const Memory memory(BIO_new(BIO_s_mem()));
    char* text = nullptr;
    write(memory.get());
    // `text` points into the BIO, so the bytes are copied before the BIO is freed.
    const long size = BIO_get_mem_data(memory.get(), &text);
    return {text, static_cast<std::size_t>(size)};
}

Key readKey() {
    const std::string path = ZarvoGetConfFullPath("rsa");
    // AutoPassword wipes the text of the private key at the end of this function.
    const AutoPassword text(readOrMakeKeyFile(path + ".key", 0600, [] {
        const Key made(EVP_RSA_gen(kKeyBits));
        return pem([&](BIO* out) { PEM_write_bio_PrivateKey(out, made.get(), nullptr, nullptr, 0, nullptr, nullptr); });
    }));
    // The BIO reads directly from `text` and makes no copy.
    const Memory memory(BIO_new_mem_buf(text.text().data(), static_cast<int>(text.text().size())));
    Key key(PEM_read_bio_PrivateKey(memory.get(), nullptr, nullptr, nullptr));
    // The public key is derived from the private key that was read back, not from the one made
    // above. If several processes start at once, it therefore fits the one that was kept. An empty
    // text has already been logged by readOrMakeKeyFile.
    if (key)
        readOrMakeKeyFile(path + ".pub", 0644,
                          [&] { return pem([&](BIO* out) { PEM_write_bio_PUBKEY(out, key.get()); }); });
    else if (!text.text().empty())
        LogProcess::Error(kFailed, path + ".key is not a private key");
    return key;
}

EVP_PKEY* installationKey() {
    static std::mutex mutex;
    static Key key;
    std::lock_guard lock(mutex);
    // A failure is not remembered, so the next call tries again. The key stays owned by the
    // static.
    if (!key) key = readKey();
    return key.get();
}

std::optional<std::string> decrypt(EVP_PKEY* key, const std::string& block) {
    const Context context(EVP_PKEY_CTX_new(key, nullptr));
    // Room for a whole block, 384 bytes with 3072 bits; `size` then becomes the length of the
    // secret. Clients must use OAEP with SHA-256 as well.
    std::string plain(EVP_PKEY_get_size(key), '\0');
    std::size_t size = plain.size();
    if (EVP_PKEY_decrypt_init(context.get()) <= 0 ||
        EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_OAEP_PADDING) <= 0 ||
        EVP_PKEY_CTX_set_rsa_oaep_md(context.get(), EVP_sha256()) <= 0 ||
        EVP_PKEY_decrypt(context.get(), reinterpret_cast<unsigned char*>(plain.data()), &size,
                         reinterpret_cast<const unsigned char*>(block.data()), block.size()) <= 0)
        return {};
    plain.resize(size);
    return plain;
}

} // namespace

int TRsaAlgorithm::decrypt(const AutoPassword& received, AutoPassword& plain) {
    EVP_PKEY* const key = installationKey();
    const auto block = fromBase64(received.text());
    // Without the `::`, the member function of the same name would be found.
    auto text = key && block ? ::decrypt(key, *block) : std::nullopt;
    plain = AutoPassword(text ? std::move(*text) : "");
    return text ? 0 : kFailed;
}

int CPMSCommonFunctions::decryptPasswordRsa(const std::string& received, std::string& plain) {
    AutoPassword text;
    const int result = TRsaAlgorithm::decrypt(AutoPassword(received), text);
    plain = text.text();
    return result;
}

// The AES keys come first; if they fail, no RSA key is made.
int MakeInstallationKeys() { return KeyRing::installation().current() && installationKey() ? 0 : kFailed; }
