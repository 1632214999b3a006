#pragma once

#include <map>
#include <memory>
#include <string>
#include <utility>

// The settings in the database, by section and key. They are cached for up to five seconds. Null: they cannot be read.
using SettingsTable = std::map<std::pair<std::string, std::string>, std::string>;
std::shared_ptr<const SettingsTable> settingsTable();
