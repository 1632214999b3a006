// watch [SECONDS]
// Has the collector of this installation collect all resources of the inventory every 5 minutes, and shows the values
// that are stored. So that something is to be seen at once, a real-time session shows them every SECONDS, 10 without
// that. Ends with Ctrl-C; the collections stay.
//
// watch files DIRECTORY...
// The same for devices that write statistics files: shows their tasks, and the files that arrive in the directories.
// At its end the collections are deleted, and with them the tasks.
#include "collections.h"

#include <cstdlib>
#include <string_view>

int main(int argc, char** argv) {
    if (argc > 1 && std::string_view(argv[1]) == "files") return watchFiles({argv + 2, argv + argc});
    return watchValues(argc > 1 ? std::atoi(argv[1]) : 10);
}
