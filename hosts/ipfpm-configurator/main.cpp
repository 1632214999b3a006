#include "common/host.h"
#include "ipfpm_config/library.h"
#include "pm_common/settings.h"
#include "zarvo_cipher/installation_keys.h"
#include "zarvo_sdk/server_paths.h"

int main(int, char** argv) {
    constexpr CProcID ipfpmConfigurator = {3016, 0};
    prepareHost();
    registerHost(argv[0], ipfpmConfigurator);
    CResourceFileManager::getInstance()->addResourceFile(ZarvoGetConfFullPath("zarvo.cfg"));
    MakeInstallationKeys(); // clients encipher the devices' keys with etc/rsa.pub
    initializeIPFPMFW(0);
    ZarvoRunEventLoop();
    endHost();
}
