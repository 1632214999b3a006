// Gives the installation a new key for its stored secrets, and has them converted to it. Earlier keys stay in the ring,
// so whatever is not converted remains readable.
#include "dbgate/KeyChangeHandler.h"
#include "device_secrets.h"
#include "files/ftp_accounts.h"
#include "zarvo_cipher/installation_keys.h"

#include <dlfcn.h>
#include <iostream>
#include <memory>

int main(int count, char**) {
    if (count > 1) {
        std::cerr
            << "usage: key-change\n"
               "Adds a key to etc/cipher.keys, and converts the secrets of the database and the upload accounts to "
               "it.\nSecrets that you have entered into configuration files stay under their earlier key: keep it, "
               "or enter\nthem again as `secret` writes them.\n";
        return 2;
    }
    void* const library = dlopen("libpm_dao_keychange.so", RTLD_NOW | RTLD_LOCAL);
    const auto make =
        library ? reinterpret_cast<decltype(&_make_KeyChangeHandler)>(dlsym(library, "_make_KeyChangeHandler"))
                : nullptr;
    if (!make) {
        std::cerr << "key-change: " << dlerror() << '\n';
        return 1;
    }
    if (AddCipherKey() != 0) return 1; // the reason is logged

    const std::unique_ptr<KeyChangeHandler> handler(make());
    std::vector<std::string> unreadable;
    if (handler->Update() != 0 || !convertDeviceSecrets(unreadable)) {
        std::cerr << "key-change: the stored values could not all be converted"
                  << (handler->Rollback() == 0 ? "; they are as before\n" : ", nor be put back\n");
        return 1;
    }
    for (const std::string& secret : unreadable)
        std::cerr << "key-change: no key deciphers " << secret << "; enter it again\n";
    if (FTPAccountIF::ConvertPasswords() == 0) return 0;
    std::cerr << "key-change: the upload accounts are still under the earlier key; enter them again by ftp-account\n";
    return 1;
}
