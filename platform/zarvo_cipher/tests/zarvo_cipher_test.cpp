/*
 * Runs the password functions against a temporary installation: round trips, tampered values, a
 * change of key, several users of one key file, and a secret encrypted by the openssl program. Key
 * numbers grow during the run, because the tests share the installation's key ring.
 */
#include "tracelog/log_capture.h"
#include "zarvo_cipher/installation_keys.h"
#include "zarvo_cipher/key_ring.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/testing/test_root.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

namespace fs = std::filesystem;

namespace {

constexpr int kFailed = 0x39000003;

// A key added by one test is therefore still there for the later ones.
const TestRoot root; // the keys are read once in a process

class Cipher : public ::testing::Test {
protected:
    static std::string stored(const std::string& plain) {
        std::string stored;
        EXPECT_EQ(ZARVOAESCipher::encryptEx(plain, stored), 0);
        return stored;
    }
    static std::string opened(const std::string& stored) {
        // Shows that the output is really overwritten, also when the result is empty.
        std::string plain = "unchanged";
        EXPECT_EQ(CPMSCommonFunctions::decryptPassword(stored, plain), 0);
        return plain;
    }
};

TEST_F(Cipher, EncryptsAndDecrypts) {
    for (const std::string& plain :
         {std::string(), std::string("public"), std::string("a\0\xff", 3), std::string(5000, 'x')}) {
        EXPECT_EQ(opened(stored(plain)), plain);
        // The random nonce makes each result different, even for equal passwords.
        EXPECT_NE(stored(plain), stored(plain));
    }
    // "1:" and the Base64 form of 12 + 6 + 16 = 34 bytes, which has 48 characters.
    EXPECT_EQ(stored("public").size(), 50u);
    EXPECT_EQ(opened(""), "");
    // Input and output may be the same string.
    std::string inPlace = "secret";
    EXPECT_EQ(ZARVOAESCipher::encryptEx(inPlace, inPlace), 0);
    EXPECT_EQ(ZARVOAESCipher::decryptEx(inPlace, inPlace), 0);
    EXPECT_EQ(inPlace, "secret");
    EXPECT_EQ(fs::status(root / "etc/cipher.keys").permissions(), fs::perms::owner_read | fs::perms::owner_write);
}

TEST_F(Cipher, RejectsChangedAndPlainValues) {
    const std::string good = stored("public");
    std::string plain;
    // Touches the key number, the colon, the nonce, the encrypted text, the tag and the padding in
    // turn; a change to any character must be noticed.
    for (std::size_t i = 0; i < good.size(); ++i) {
        std::string changed = good;
        // The replacement has to differ from what is there, hence the two letters.
        changed[i] = changed[i] == 'A' ? 'B' : 'A';
        plain = "x";
        EXPECT_EQ(ZARVOAESCipher::decryptEx(changed, plain), kFailed) << changed;
        EXPECT_EQ(plain, "");
    }
    // "1:AAAA" is too short for nonce and tag, and there is no key 99. 4294967297 is 2^32 + 1 and
    // must not wrap round to key 1.
    for (const char* text : {"public", "1:", "1:AAAA", ":", "99:AAAA", "1:====", "4294967297:AAAA"})
        EXPECT_EQ(ZARVOAESCipher::decryptEx(text, plain), kFailed) << text;
}

TEST_F(Cipher, KeyChangeKeepsOldValuesReadable) {
    const std::string before = stored("secret");
    std::string converted;
    EXPECT_EQ(ZARVOAESCipher::keyTransform(before, converted), 0);
    // The value already uses the current key, so it is returned as it is and not encrypted anew.
    EXPECT_EQ(converted, before);

    ASSERT_EQ(AddCipherKey(), 0);
    EXPECT_EQ(opened(before), "secret");
    EXPECT_EQ(ZARVOAESCipher::keyTransform(before, converted), 0);
    // Compares the key numbers in front of the colon.
    EXPECT_NE(converted.substr(0, converted.find(':')), before.substr(0, before.find(':')));
    EXPECT_EQ(opened(converted), "secret");
    EXPECT_EQ(ZARVOAESCipher::keyTransform("", converted), 0);
    EXPECT_EQ(converted, "");
    EXPECT_EQ(ZARVOAESCipher::keyTransform("plain", converted), kFailed);
}

TEST_F(Cipher, ProcessesShareTheirKeys) {
    const std::string path = root / "new/cipher.keys";
    // Each ring has its own mutex and its own keys, like a separate process, so only the file can
    // coordinate them.
    KeyRing rings[4] = {KeyRing(path), KeyRing(path), KeyRing(path), KeyRing(path)};
    {
        // The threads are joined at the end of this block, before the keys are compared.
        std::vector<std::jthread> threads;
        for (KeyRing& ring : rings)
            threads.emplace_back([&] {
                EXPECT_TRUE(ring.current());
                EXPECT_TRUE(ring.add());
            });
    }
    // One key from the creation and one from each of the four rings. A ring that added early
    // learns of the later keys through find().
    for (KeyRing& ring : rings)
        for (unsigned number = 1; number <= 5; ++number) {
            const auto key = ring.find(number);
            ASSERT_TRUE(key);
            EXPECT_EQ(key->bytes, rings[0].find(number)->bytes);
        }
    EXPECT_FALSE(rings[0].find(6));

    // If the disk was full, the file may end with a part of a key.
    std::ofstream(path, std::ios::app) << "6 00ff";
    // The partial line is closed with a line feed first. It does not count as a key, so number 6
    // is still free.
    ASSERT_TRUE(rings[0].add());
    EXPECT_EQ(KeyRing(path).current()->number, 6u);

    // Too few digits for a key, so the ring stays empty.
    std::ofstream(root / "damaged") << "1 00ff\n";
    LogCapture log;
    EXPECT_FALSE(KeyRing(root / "damaged").current());
    // /dev/null is not a folder. This is an error other than "not found", so no file is created.
    EXPECT_FALSE(KeyRing("/dev/null/cipher.keys").current());
    EXPECT_EQ(log.lines().size(), 2u);
}

TEST_F(Cipher, DecryptsSecretsOfClients) {
    ASSERT_EQ(MakeInstallationKeys(), 0);
    // An independent program does the encryption, which proves that padding and hash are as
    // clients expect. -w0 avoids line breaks, which fromBase64 would refuse.
    const std::string command = "printf 'p\xc3\xa4ss' | openssl pkeyutl -encrypt -pubin -inkey '" +
                                (root / "etc/rsa.pub").string() +
                                "' -pkeyopt rsa_padding_mode:oaep -pkeyopt rsa_oaep_md:sha256 | base64 -w0";
    FILE* const client = popen(command.c_str(), "r");
    // The 384 bytes of a block become 512 characters.
    char sent[1000] = "";
    ASSERT_TRUE(fgets(sent, sizeof sent, client));
    EXPECT_EQ(pclose(client), 0);

    std::string plain;
    EXPECT_EQ(CPMSCommonFunctions::decryptPasswordRsa(sent, plain), 0);
    EXPECT_EQ(plain, "p\xc3\xa4ss");
    // Gives either another Base64 character or an invalid one; both must fail.
    sent[5] ^= 1;
    EXPECT_EQ(CPMSCommonFunctions::decryptPasswordRsa(sent, plain), kFailed);
    EXPECT_EQ(CPMSCommonFunctions::decryptPasswordRsa("plain", plain), kFailed);
    EXPECT_EQ(plain, "");
}

} // namespace
