#pragma once

#include <filesystem>

// Creates the two databases of the installation at the location in PM_DATABASE. `scripts` is the folder with the SQL
// files, which are next to this one. Throws std::runtime_error and leaves nothing half done; existing databases are not
// changed. On PostgreSQL they are two schemas of a database that the administrator has created with the C collation.
void MakeDatabases(const std::filesystem::path& scripts);

// Runs each upgrade-NUMBER.sql that existing databases lack, in a separate transaction. Throws std::runtime_error.
void UpgradeDatabases(const std::filesystem::path& scripts);
