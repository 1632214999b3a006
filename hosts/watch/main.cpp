#include "collections.h"
#include "common/host.h"

#include <cstdlib>
#include <iostream>
#include <string_view>
#include <system_error>

constexpr const char* kUsage = R"(watch [-p NUMBER] [SECONDS]
Has the collector of this installation collect all resources of the inventory that nobody collects yet every 5 minutes,
and shows the values that are stored. So that something is to be seen at once, a real-time session shows them every
SECONDS, 10 without that. Ends with Ctrl-C; the collections stay. Of several collectors, NUMBER says which one.

watch [-p NUMBER] files DIRECTORY...
The same for devices that write statistics files: shows their tasks, but for devices with SNMPv3, and the files that
arrive in the directories. At its end the collections that it has added are deleted, and with them their tasks.

watch [-p NUMBER] begin MINUTES
Has both collectors collect everything that nobody collects yet with this period, and ends. The collections stay.
Collectors look what is due every 5 minutes, so MINUTES is a multiple of 5.

watch end DEVICE...
Deletes all collections of these devices, given by their DEV_ID, and the tasks of those that answer.
)";

int main(int argc, char** argv) {
    explain(argc, argv, kUsage);
    const bool isNumbered = argc > 1 && std::string_view(argv[1]) == "-p";
    const u16 instance = isNumbered ? instanceOf(argc, argv) : 0;
    const std::vector<std::string> what(argv + (isNumbered ? 3 : 1), argv + argc);
    try {
        if (!what.empty() && what[0] == "files") return watchFiles(instance, {what.begin() + 1, what.end()});
        if (what.size() == 2 && what[0] == "begin") {
            const int minutes = std::stoi(what[1]);
            if (minutes <= 0 || minutes % 5) throw std::invalid_argument("minutes"); // others are answered 0, too
            return beginCollections(instance, static_cast<u32>(minutes));
        }
        if (!what.empty() && what[0] == "end") {
            std::vector<u32> devices;
            for (std::size_t i = 1; i < what.size(); ++i) devices.push_back(static_cast<u32>(std::stoul(what[i])));
            return endCollections(devices);
        }
        return watchValues(instance, what.empty() ? 10 : std::stoi(what[0]));
    } catch (const std::invalid_argument&) { // not a number
        std::cerr << kUsage;
    } catch (const std::system_error& error) {
        std::cerr << "Does somebody watch this installation already? " << error.what() << '\n';
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
    }
    return 1;
}
