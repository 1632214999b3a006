/*
 * Runs the IP flow measurement library as a process on the bus. The process is registered, and its
 * settings file and keys are in place, before the library starts; then events are handled until
 * the loop ends.
 */
#include "common/host.h"
#include "ipfpm_config/library.h"
#include "pm_common/settings.h"
#include "zarvo_cipher/installation_keys.h"
#include "zarvo_sdk/server_paths.h"

int main(int argc, char** argv) {
    constexpr CProcID ipfpmConfigurator = {3016, 0};
    explain(argc, argv,
            "ipfpm-configurator\nSets up IP flow performance measurement on the devices, as process 3016.\n");
    prepareHost();
    registerHost(argv[0], ipfpmConfigurator);
    CResourceFileManager::getInstance()->addResourceFile(ZarvoGetConfFullPath("zarvo.cfg"));
    MakeInstallationKeys(); // clients encrypt the devices' keys with etc/rsa.pub
    initializeIPFPMFW(0);
    ZarvoRunEventLoop();
    endHost();
}
