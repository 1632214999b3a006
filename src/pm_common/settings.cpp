#include "pm_common/settings.h"

#include "common/result_codes.h"
#include "common/shared_record.h"
#include "pm_common/loaded.h"
#include "pm_common/setting.h"
#include "pm_common/settings_table.h"
#include "pm_common/texts.h"
#include "pm_common/whole_number.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/free.h"
#include "zarvo_sdk/node.h"
#include "zarvo_sdk/server_paths.h"

#include <arpa/inet.h>
#include <chrono>
#include <condition_variable>
#include <filesystem>
#include <fstream>
#include <ifaddrs.h>
#include <map>
#include <mutex>
#include <net/if.h>
#include <optional>
#include <set>
#include <thread>
#include <utility>

namespace {

constexpr std::string_view kPm = "PM";

std::string orDefault(const std::optional<std::string>& value, std::string_view dflt) {
    return value ? *value : std::string(dflt);
}

int numberOr(const std::optional<std::string>& value, int dflt) {
    return value ? wholeNumber<int>(*value).value_or(dflt) : dflt;
}

// ---- files

using Keys = std::map<std::string, std::string, std::less<>>;

class LoadedFiles {
public:
    static LoadedFiles& instance() {
        static LoadedFiles one;
        return one;
    }

    bool add(const std::string& path) { return add(path, false); }

    std::optional<std::string> find(std::string_view key) const {
        const auto keys = m_keys.get();
        const auto it = keys->find(key);
        return it == keys->end() ? std::nullopt : std::optional(it->second);
    }

    // This also finds labels if the host has not added a resource file.
    std::optional<std::string> findLabel(std::string_view key) {
        if (const auto label = find(key)) return label;
        const std::string language = ZarvoGetLangType() == 0 ? "zh_CN" : "en_US";
        std::string path;
        ns_zarvosdk_wrap::GrxGetServerPath(path);
        add(path + "common/vivarevevadu/res/" + language + "/pm_collect_core.res", true);
        return find(key);
    }

private:
    // With `below`, keys that already exist are kept.
    bool add(const std::string& path, bool below) {
        std::lock_guard lock(m_adding);
        std::error_code error;
        const auto changed = std::filesystem::last_write_time(path, error);
        if (error) return false;
        const auto known = m_files.find(path);
        if (known != m_files.end() && changed <= known->second) return true;
        const auto keys = read(path);
        if (!keys) return false;
        m_files[path] = changed;
        m_keys.change([&](Keys& all) {
            for (const auto& [key, value] : *keys) below ? void(all.try_emplace(key, value)) : void(all[key] = value);
        });
        return true;
    }

    static std::optional<Keys> read(const std::string& path) {
        std::ifstream file(path);
        if (!file || std::filesystem::is_directory(path)) return std::nullopt;
        Keys keys;
        int number = 0;
        for (std::string text; std::getline(file, text);) {
            ++number;
            const std::string line = trim(text);
            if (line.empty() || line.starts_with('#')) continue;
            const std::size_t equals = line.find('=');
            if (equals == std::string::npos || equals == 0)
                LogProcess::Warn(path + ":" + std::to_string(number) + " is not \"KEY = value\" and is skipped");
            else
                keys[trim(line.substr(0, equals))] = trim(line.substr(equals + 1));
        }
        return file.bad() ? std::nullopt : std::optional(keys);
    }

    std::mutex m_adding;
    std::map<std::string, std::filesystem::file_time_type> m_files;
    CSharedRecord<Keys> m_keys{Keys()};
};

// ---- database

class StoredSettings {
public:
    static StoredSettings& instance() {
        static StoredSettings one;
        return one;
    }

    // If the database is slow or hangs, the last known settings are used, unless this process has stored newer ones
    // since.
    std::shared_ptr<const SettingsTable> get() {
        const auto now = std::chrono::steady_clock::now();
        for (;;) {
            const void* installation = currentInstallation();
            std::unique_lock lock(m_lock);
            const bool isWhole = m_installation == installation && m_known == m_changes;
            if (isWhole && now < m_until) return m_table;
            if (!std::exchange(m_isReading, true)) {
                m_readingSince = now;
                m_asked.notify_all();
            }
            const auto isRead = [this] { return !m_isReading; };
            if (!isWhole)
                m_read.wait(lock, isRead);
            else if (!m_read.wait_until(lock, m_readingSince + std::chrono::seconds(1), isRead))
                return m_table;
        }
    }

    uint32_t store(std::string_view statement, std::string_view section, std::string_view key,
                   const std::string& value) {
        dao::CSqlSession session;
        const auto status = session.Insert(statement, {{"section", section}, {"key", key}, {"value", value}});
        std::lock_guard lock(m_lock);
        ++m_changes;
        return status.GetErrCode() == 0 ? rc::Ok : rc::StatementFailed;
    }

private:
    void readWhenAsked(const std::stop_token& end) {
        std::unique_lock lock(m_lock);
        while (m_asked.wait(lock, end, [this] { return m_isReading; })) {
            const void* installation = currentInstallation();
            const uint64_t changes = m_changes;
            lock.unlock();
            auto table = read();
            lock.lock();
            m_until = std::chrono::steady_clock::now() + std::chrono::seconds(table ? 5 : 1);
            if (table || installation != m_installation) m_table = std::move(table);
            m_installation = installation;
            m_known = changes;
            m_isReading = false;
            m_read.notify_all();
        }
    }

    static std::shared_ptr<const SettingsTable> read() {
        dao::CSqlSession session;
        dao::CCursorTable rows;
        const auto status = session.Select("pm_common::settings", dao::no_param, rows);
        if (status.GetErrCode() != 0) {
            LogProcess::Error(rc::StatementFailed,
                              "settings cannot be read, the last known ones are used: " + status.GetErrText());
            return nullptr;
        }
        auto table = std::make_shared<SettingsTable>();
        std::string section, key, value;
        while (rows.FetchNextRow()) {
            rows >> section >> key >> value;
            table->emplace(std::pair(section, key), value);
        }
        return table;
    }

    std::mutex m_lock;
    std::condition_variable m_read;
    std::condition_variable_any m_asked;
    std::shared_ptr<const SettingsTable> m_table; // null: not read successfully yet
    std::chrono::steady_clock::time_point m_until, m_readingSince;
    const void* m_installation = nullptr;
    // Number of changes that this process has stored, and how many of them the table contains.
    uint64_t m_changes = 0, m_known = 0;
    bool m_isReading = false;
    std::jthread m_reader{[this](const std::stop_token& end) { readWhenAsked(end); }};
};

std::optional<std::string> stored(std::string_view section, std::string_view key) {
    const auto table = settingsTable();
    if (!table) return std::nullopt;
    const auto it = table->find({std::string(section), std::string(key)});
    return it == table->end() ? std::nullopt : std::optional(it->second);
}

std::string firstOwnAddress() {
    ifaddrs* all = nullptr;
    if (::getifaddrs(&all) != 0) return {};
    const std::unique_ptr<ifaddrs, Free<::freeifaddrs>> owner(all);
    for (const ifaddrs* one = all; one; one = one->ifa_next) {
        if (!one->ifa_addr || one->ifa_addr->sa_family != AF_INET || !(one->ifa_flags & IFF_UP) ||
            (one->ifa_flags & IFF_LOOPBACK))
            continue;
        char text[INET_ADDRSTRLEN];
        return ::inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(one->ifa_addr)->sin_addr, text, sizeof text);
    }
    return {};
}

void warnOnce(const NumberSetting& setting, const std::string& text, int counts) {
    static std::mutex mutex;
    static std::set<std::pair<std::string_view, std::string>> known; // keys of tables that live as long as the process
    {
        const std::lock_guard lock(mutex);
        if (!known.emplace(setting.key, text).second) return;
    }
    LogProcess::Warn("The setting " + std::string(setting.key) + " is \"" + text + "\", but must be a number from " +
                     std::to_string(setting.least) + " to " + std::to_string(setting.most) + ": " +
                     std::to_string(counts) + " is used instead");
}

} // namespace

int NumberSetting::read() const {
    const auto accepted = [this](int value) { return value >= least && value <= most ? value : otherwise; };
    const auto text = section.empty() ? LoadedFiles::instance().find(key) : stored(section, key);
    if (!text) return accepted(dflt);
    const auto number = wholeNumber<int>(*text);
    const int value = accepted(number.value_or(dflt));
    if (value != number) warnOnce(*this, *text, value);
    return value;
}

std::shared_ptr<const SettingsTable> settingsTable() { return StoredSettings::instance().get(); }

namespace CPMSCommonFunctions {

std::string getKwtsConfigValue(std::string_view key, std::string_view dflt) {
    return orDefault(LoadedFiles::instance().find(key), dflt);
}

int getKwtsConfigIntValue(std::string_view key, int dflt) { return numberOr(LoadedFiles::instance().find(key), dflt); }

std::string getKwtsConfigValueFromDB(std::string_view section, std::string_view key, std::string_view dflt) {
    return orDefault(stored(section, key), dflt);
}

int getKwtsConfigIntValueFromDB(std::string_view section, std::string_view key, int dflt) {
    return numberOr(stored(section, key), dflt);
}

uint32_t SetKwtsConfigValue(std::string_view section, std::string_view key, const std::string& value,
                            std::string_view) {
    if (key.empty()) return rc::Failed;
    return StoredSettings::instance().store("pm_common::storeSetting", section, key, value);
}

int readResourceFile(std::string_view key, std::string& text) {
    const auto label = LoadedFiles::instance().findLabel(key);
    if (label) text = *label;
    return label ? 0 : -1;
}

} // namespace CPMSCommonFunctions

int FrameUtil::GetUserCfgInfo(const std::string& section, const std::string& key, std::string& value) {
    const auto found = stored(section, key);
    if (found) value = *found;
    return found ? 0 : -1;
}

std::string ZarvoGetResString(const char* key) {
    return LoadedFiles::instance().findLabel(key ? key : "").value_or(std::string());
}

CResourceFileManager* CResourceFileManager::getInstance() {
    static CResourceFileManager one;
    return &one;
}

bool CResourceFileManager::addResourceFile(const std::string& path) { return LoadedFiles::instance().add(path); }

CQorvaneSNMPInterface* CQorvaneSNMPInterface::getInstance() {
    static CQorvaneSNMPInterface one;
    return &one;
}

int CQorvaneSNMPInterface::checkTCAConnection() { return numberOr(stored(kPm, "QORVANE_TCA_STATUS"), 1); }

CQDVSVersionMgr* CQDVSVersionMgr::getInstance() {
    static CQDVSVersionMgr one;
    return &one;
}

std::string CQDVSVersionMgr::getCurrEmsVer() { return orDefault(stored(kPm, "EMS_VERSION"), ""); }

std::string ZARVOCommonUtils::hostipaddr() {
    constexpr std::string_view key = "HOST_IP";
    const auto known = stored(kPm, key);
    if (known && !known->empty()) return *known;
    const std::string address = firstOwnAddress();
    // Another process may have stored an address first; all processes use that one.
    if (address.empty() || StoredSettings::instance().store("pm_common::storeSettingIfEmpty", kPm, key, address) != 0)
        return {};
    return orDefault(stored(kPm, key), "");
}
