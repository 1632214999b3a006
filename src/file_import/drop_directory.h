#pragma once

#include "file_import/pm_file.h"

// The files below a directory whose paths end in `suffix`. Links are no files, and no way to others.
void get_files(const std::string& dir, const std::string& suffix, std::vector<TransPMFile>&);
void remove_files(const std::string& dir, const std::string& suffix, unsigned long olderThanSeconds);

// The same in an installation of a single node, without a look at the list of allowed paths: the directory is fixed.
void GetFilesForSinNode(const std::string& dir, const std::string& suffix, std::vector<TransPMFile>&);
void RemoveFilesForSinNode(const std::string& dir, const std::string& suffix, unsigned long olderThanSeconds);
