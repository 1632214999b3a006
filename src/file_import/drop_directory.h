#pragma once

#include "file_import/pm_file.h"

// The files below a directory whose paths end in `suffix`, and links to such files. Links to directories are ignored.
void get_files(const std::string& dir, const std::string& suffix, std::vector<TransPMFile>&);
void remove_files(const std::string& dir, const std::string& suffix, unsigned long olderThanSeconds);

// The same for an installation with a single node. The list of allowed paths is not checked, because the directory is
// fixed.
void GetFilesForSinNode(const std::string& dir, const std::string& suffix, std::vector<TransPMFile>&);
void RemoveFilesForSinNode(const std::string& dir, const std::string& suffix, unsigned long olderThanSeconds);
