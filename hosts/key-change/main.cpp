// Gives the installation a new key for its stored secrets, and has the database's values converted to it. Earlier keys
// stay in the ring, so whatever is not converted remains readable.
#include "dbgate/KeyChangeHandler.h"
#include "zarvo_cipher/installation_keys.h"

#include <dlfcn.h>
#include <iostream>
#include <memory>

int main() {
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
    if (handler->Update() == 0) return 0;
    std::cerr << "key-change: the stored values could not all be converted"
              << (handler->Rollback() == 0 ? "; they are as before\n" : ", nor be put back\n");
    return 1;
}
