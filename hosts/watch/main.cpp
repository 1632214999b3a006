#include "collections.h"
#include "common/host.h"

#include <cstdlib>
#include <iostream>
#include <string_view>
#include <system_error>

constexpr const char* kUsage = R"(watch [SECONDS]
Has the collector of this installation collect all resources of the inventory that nobody collects yet every 5 minutes,
and shows the values that are stored. So that something is to be seen at once, a real-time session shows them every
SECONDS, 10 without that. Ends with Ctrl-C; the collections stay.

watch files DIRECTORY...
The same for devices that write statistics files: shows their tasks, but for devices with SNMPv3, and the files that
arrive in the directories. At its end the collections that it has added are deleted, and with them their tasks.
)";

int main(int argc, char** argv) {
    explain(argc, argv, kUsage);
    try {
        if (argc > 1 && std::string_view(argv[1]) == "files") return watchFiles({argv + 2, argv + argc});
        return watchValues(argc > 1 ? std::atoi(argv[1]) : 10);
    } catch (const std::system_error& error) {
        std::cerr << "Does somebody watch this installation already? " << error.what() << '\n';
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
    }
    return 1;
}
