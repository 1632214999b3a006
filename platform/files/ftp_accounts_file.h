#pragma once

#include "files/ftp_accounts.h"

#include <map>
#include <string>
#include <vector>

// The accounts of each application, as stored in etc/ftp_accounts.json: root directories are absolute, and passwords
// encrypted. If there is no file: 0 and no accounts. If it is invalid: 0x39000003, and the reason is logged.
int readFTPAccounts(std::map<std::string, std::vector<FTPAccountInfo>>& accounts);
