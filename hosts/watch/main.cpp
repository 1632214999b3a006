/*
 * Reads the command line, runs one of the program's four commands and turns failures into exit
 * code 1. main() takes off an optional -p NUMBER, chooses by the first remaining word and returns
 * what the chosen function returns. Unusable arguments are thrown as std::invalid_argument and
 * lead to the usage text; other exceptions lead to their own message.
 */
#include "collections.h"
#include "common/host.h"
#include "pm_common/whole_number.h"

#include <iostream>
#include <string_view>
#include <system_error>

constexpr const char* kUsage = R"(watch [-p NUMBER] [SECONDS]
Starts collecting all resources of the inventory that are not collected yet, every 5 minutes, and shows the stored
values. A real-time session also shows current values every SECONDS; the default is 10. Stop it with Ctrl-C; the
collections continue. If there are several collectors, NUMBER selects one.

watch [-p NUMBER] files DIRECTORY...
Starts collecting from devices that write statistics files, every 15 minutes. Shows their tasks, except on SNMPv3
devices, and the files that arrive in the directories. When it stops, it deletes the collections that it has added, and
their tasks.

watch [-p NUMBER] begin MINUTES
Makes both collectors collect everything that is not collected yet, with this period. The collections continue.
MINUTES must be a multiple of 5.

watch end DEVICE...
Deletes all collections of these devices, which are specified by DEV_ID, and the tasks on those that respond.
)";

// A text that isn't a whole number becomes 0 and is rejected together with a real 0, so the result
// is at least 1.
static u32 positive(const std::string& text) {
    const u32 number = wholeNumber<u32>(text).value_or(0);
    if (number == 0) throw std::invalid_argument(text);
    return number;
}

int main(int argc, char** argv) {
    explain(argc, argv, kUsage);
    const bool isNumbered = argc > 1 && std::string_view(argv[1]) == "-p";
    const u16 instance = isNumbered ? instanceOf(argc, argv) : 0;
    // For "watch -p 2 files d" this is {files, d}; the program's name, -p and its number are left
    // out.
    const std::vector<std::string> what(argv + (isNumbered ? 3 : 1), argv + argc);
    try {
        if (!what.empty() && what[0] == "files") return watchFiles(instance, {what.begin() + 1, what.end()});
        if (what.size() == 2 && what[0] == "begin") {
            const u32 minutes = positive(what[1]);
            // Collectors accept others too, but never collect them.
            if (minutes % 5) throw std::invalid_argument(what[1]);
            return beginCollections(instance, minutes);
        }
        if (what.size() > 1 && what[0] == "end") {
            std::vector<u32> devices;
            // All numbers are read before anything is deleted, so a typing error in the last one
            // leaves every device as it was.
            for (std::size_t i = 1; i < what.size(); ++i) devices.push_back(positive(what[i]));
            return endCollections(devices);
        }
        if (what.size() > 1) throw std::invalid_argument(what[1]);
        // A lone "begin" or "end" also gets here; positive() rejects it, which shows the usage.
        return watchValues(instance, what.empty() ? 10 : static_cast<int>(positive(what[0])));
    } catch (const std::invalid_argument&) {
        std::cerr << kUsage;
    } catch (const std::system_error& error) {
        std::cerr << "Is watch already running in this installation? " << error.what() << '\n';
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
    }
    return 1;
}
