// Creates a new key for the installation's stored secrets, and re-encrypts them. Earlier keys are kept, so that
// everything else can still be decrypted.
#include "dbgate/KeyChangeHandler.h"
#include "dbgate/dbgate.h"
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
               "Adds a key to etc/cipher.keys, and re-encrypts the secrets of the database and the upload accounts.\n"
               "Secrets in configuration files still need the earlier key. Keep it, or replace them with the output\n"
               "of `secret`.\n";
        return 2;
    }
    // The library, its entry point and the database are checked before a key is added, so a
    // failure in these checks leaves the installation's keys as they were.
    void* const library = dlopen("libpm_dao_keychange.so", RTLD_NOW | RTLD_LOCAL);
    const auto make =
        library ? reinterpret_cast<decltype(&_make_KeyChangeHandler)>(dlsym(library, "_make_KeyChangeHandler"))
                : nullptr;
    // dlerror() describes the failure of either dlopen() or dlsym(), whichever came last.
    if (!make) {
        std::cerr << "key-change: " << dlerror() << '\n';
        return 1;
    }
    dao::CSqlSession session;
    // The count itself is not used; the query only shows that the database answers and has the
    // table.
    const auto status =
        session.ExecSql_OnlyForFrame("key-change", dao::SQL_SELECT, "SELECT COUNT(*) FROM {PMSDBName}.INV_SNMP_PARA");
    if (status.GetErrCode()) {
        std::cerr << "key-change: the database is unavailable: " << status.GetErrText() << '\n';
        return 1;
    }
    if (AddCipherKey() != 0) return 1; // the reason is logged

    const std::unique_ptr<KeyChangeHandler> handler(make());
    std::vector<std::string> unreadable;
    // The device secrets are converted only after the handler has succeeded. They change
    // completely or not at all, so after a failure only the handler's part has to be rolled back.
    if (handler->Update() != 0 || !convertDeviceSecrets(unreadable)) {
        const bool isRestored = handler->Rollback() == 0; // it logs to the same stream
        std::cerr << "key-change: not all stored values could be re-encrypted"
                  << (isRestored ? "; they were restored\n" : ", and they could not be restored\n");
        return 1;
    }
    // Unreadable secrets are reported but do not change the exit status.
    for (const std::string& secret : unreadable)
        std::cerr << "key-change: no key decrypts " << secret << "; enter it again\n";
    // The accounts come last, and their failure rolls nothing back: the database keeps the new
    // key, and the status is 1.
    if (FTPAccountIF::ConvertPasswords() == 0) return 0;
    std::cerr << "key-change: the upload accounts still use the earlier key; register them again with ftp-account\n";
    return 1;
}
