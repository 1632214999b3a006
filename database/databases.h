#pragma once

#include <filesystem>

// Makes the two databases of the installation, where PM_DATABASE says, from the files beside this one; `scripts` is the
// folder that holds them. Throws std::runtime_error, and leaves nothing half done: a database that is there already
// stays as it is. On PostgreSQL they are two schemas of a database that the administrator has made, with the C
// collation.
void MakeDatabases(const std::filesystem::path& scripts);
