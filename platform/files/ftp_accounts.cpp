/*
 * Keeps the upload accounts in a JSON file that maps application names to arrays of accounts.
 * Reading goes from readFile through readAccount, which fills in defaults and makes directories
 * absolute; passwords stay encrypted until GetFTPAccountInfoByAppName decrypts them. The two
 * writers load the whole document, change it in memory and hand it to replaceFile, so entries they
 * do not touch survive. Errors in the file pass through fail, which logs the reason and supplies
 * the return code.
 */
#include "files/ftp_accounts_file.h"

#include "json_helpers/json_utils.h"
#include "tracelog/tracelog.h"
#include "typereflect/Fields.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/server_paths.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

constexpr int faulty = 0x39000003;

std::string accountsFile() { return ZarvoGetConfFullPath("ftp_accounts.json"); }

int fail(const std::string& reason) {
    LogProcess::Error(faulty, accountsFile() + ": " + reason);
    return faulty;
}

int readFile(Json::Value& document) {
    document = Json::objectValue;
    std::ifstream file(accountsFile());
    // A file that does not exist counts as an empty document, so the first SetFTPAccountInfo can
    // create it; one that exists but cannot be opened is an error.
    if (!file) return ::access(accountsFile().c_str(), F_OK) == 0 ? fail("cannot be read") : 0;
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    return JsonUtils::ParseToJson(document, text) == 0 && document.isObject() ? 0 : fail("is not a JSON object");
}

// Members that are missing keep their defaults.
int readAccount(const Json::Value& entry, FTPAccountInfo& account) {
    if (!entry.isObject()) return fail("an account is not an object");
    int result = 0;
    // The field names double as JSON keys, so after renaming a member of FTPAccountInfo its value
    // in existing files is no longer found.
    refl::forEachField(account, [&](std::string_view name, auto& member) {
        const Json::Value& value = entry[std::string(name)];
        if (value.isNull()) return;
        if constexpr (std::is_same_v<decltype(member), std::string&>) {
            if (value.isString()) return void(member = value.asString());
        } else {
            if (value.isUInt()) return void(member = value.asUInt());
        }
        result = fail(std::string(name) + " has a value of the wrong type");
    });
    std::string root;
    ns_zarvosdk_wrap::GrxGetRootPath(root);
    // An absolute directory replaces the root when joined: with the root "/opt/z", "" becomes
    // "/opt/z/ftp", "in" becomes "/opt/z/in", and "/data" stays "/data".
    account.rootDirectory = fs::path(root) / (account.rootDirectory.empty() ? "ftp" : account.rootDirectory);
    return result;
}

Json::Value toJson(const FTPAccountInfo& account) {
    Json::Value entry;
    refl::forEachField(account, [&](std::string_view name, const auto& member) { entry[std::string(name)] = member; });
    return entry;
}

// Replaces the file completely or not at all. Only its owner can read it: the user of the service, even if root calls
// this.
int replaceFile(const std::string& text) {
    std::error_code ignored;
    const fs::path directory = fs::path(accountsFile()).parent_path();
    fs::create_directory(directory, ignored);
    // The temporary file lies in the same directory, because rename works only within one file
    // system. mkstemp creates it with mode 0600.
    std::string temporary = accountsFile() + ".XXXXXX";
    const int created = ::mkstemp(temporary.data());
    if (created < 0) return fail("cannot be written");
    struct stat former {};
    // The new file takes over the owner of the old one. If there is none, or root owns it, the
    // owner of the directory is used.
    if (::stat(accountsFile().c_str(), &former) != 0 || former.st_uid == 0) ::stat(directory.c_str(), &former);
    if (::geteuid() == 0 && ::fchown(created, former.st_uid, former.st_gid) != 0)
        LogProcess::Warn("Only root can read " + accountsFile());
    ::close(created);
    std::ofstream file(temporary);
    file << text;
    // Closing flushes the text, so that a full disk shows in the state of `file` before the
    // rename.
    file.close();
    if (file && ::rename(temporary.c_str(), accountsFile().c_str()) == 0) return 0;
    ::unlink(temporary.c_str());
    return fail("cannot be written");
}

} // namespace

int readFTPAccounts(std::map<std::string, std::vector<FTPAccountInfo>>& accounts) {
    accounts.clear();
    Json::Value document;
    int result = readFile(document);
    if (result != 0) return result;
    for (const std::string& appName : document.getMemberNames()) {
        if (!document[appName].isArray()) return fail(appName + " is not a list of accounts");
        for (const Json::Value& entry : document[appName])
            if (result == 0) result = readAccount(entry, accounts[appName].emplace_back());
    }
    if (result != 0) accounts.clear();
    return result;
}

int FTPAccountIF::GetFTPAccountInfoByAppName(const std::string& appName, std::list<FTPAccountInfo>& accounts) {
    accounts.clear();
    std::map<std::string, std::vector<FTPAccountInfo>> all;
    if (const int result = readFTPAccounts(all); result != 0) return result;
    // For an unknown application, [] inserts an empty list, so the loop does nothing and the
    // result is 0.
    for (FTPAccountInfo& account : all[appName]) {
        for (std::string* password : {&account.ftpPassword, &account.sftpPassword}) {
            const std::string stored = *password;
            if (CPMSCommonFunctions::decryptPassword(stored, *password) != 0) {
                accounts.clear();
                return fail("a password of " + appName + " cannot be decrypted");
            }
        }
        accounts.push_back(std::move(account));
    }
    return 0;
}

int FTPAccountIF::SetFTPAccountInfo(const std::string& appName, const FTPAccountInfo& account) {
    FTPAccountInfo stored = account;
    if (CPMSCommonFunctions::encryptPassword(account.ftpPassword, stored.ftpPassword) != 0 ||
        CPMSCommonFunctions::encryptPassword(account.sftpPassword, stored.sftpPassword) != 0)
        return faulty;
    Json::Value document;
    // A file that cannot be parsed stops the call here and is not overwritten.
    if (const int result = readFile(document); result != 0) return result;
    document[appName] = Json::arrayValue;
    document[appName].append(toJson(stored));
    return replaceFile(document.toStyledString());
}

// Works on the JSON itself rather than on FTPAccountInfo, so that relative directories and members
// unknown to the struct are written back as they were. The file is replaced after the last
// password, so a failure before that leaves it unchanged.
int FTPAccountIF::ConvertPasswords() {
    Json::Value document;
    if (const int result = readFile(document); result != 0) return result;
    for (Json::Value& accounts : document) {
        if (!accounts.isArray()) return fail("contains something other than lists of accounts");
        for (Json::Value& account : accounts)
            for (const char* const name : {"ftpPassword", "sftpPassword"}) {
                std::string converted;
                // The lookup with [] adds a null member if the name is missing; readAccount treats
                // null like a missing member.
                if (!account.isObject() || !account[name].isString()) continue;
                if (ZARVOAESCipher::keyTransform(account[name].asString(), converted) != 0)
                    return fail(std::string("a value of ") + name + " cannot be decrypted");
                account[name] = converted;
            }
    }
    return document.empty() ? 0 : replaceFile(document.toStyledString());
}
