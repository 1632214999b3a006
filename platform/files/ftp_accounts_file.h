#pragma once

#include "files/ftp_accounts.h"

#include <map>
#include <string>
#include <vector>

// The accounts of each application as etc/ftp_accounts.json holds them: root directories are complete, passwords
// enciphered. No file: 0 and none; a faulty one: 0x39000003, logged.
int readFTPAccounts(std::map<std::string, std::vector<FTPAccountInfo>>& accounts);
