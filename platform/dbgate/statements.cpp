/*
 * Splits texts at their marker lines into named statements and keeps these in one registry for the
 * whole process. Both kinds of owner, the texts bound to a class and the override files, register
 * in their constructor and remove their entries in their destructor, with their own address as the
 * key. A lookup then chooses the best entry for an id and a product. One shared mutex guards the
 * map: lookups share it, changes hold it alone.
 */
#include "dbgate/statements.h"

#include "dbgate/dbgate.h"
#include "tracelog/tracelog.h"

#include <algorithm>
#include <fstream>
#include <map>
#include <mutex>
#include <optional>
#include <shared_mutex>
#include <sstream>

namespace dao {
namespace {

struct Entry {
    const void* owner;
    bool overrides;
    std::optional<Product> product; // nullopt: for both
    std::shared_ptr<const Statement> statement;
};

struct Registry {
    std::shared_mutex mutex;
    std::map<std::string, std::vector<Entry>, std::less<>> entries;
};
Registry& registry() {
    static Registry& registry = *new Registry; // never destroyed, because libraries are unloaded after the end of main
    return registry;
}

std::string_view trimmed(std::string_view text) {
    const auto from = text.find_first_not_of(" \t\r\n");
    return from == std::string_view::npos ? "" : text.substr(from, text.find_last_not_of(" \t\r\n") + 1 - from);
}

void add(const std::string& id, Entry entry) {
    const std::unique_lock lock(registry().mutex);
    auto& known = registry().entries[id];
    // Two owners may register the same text under one id. Both entries stay, so the statement
    // remains available when one owner goes away.
    const bool differs = std::ranges::any_of(known, [&](const Entry& other) {
        return other.overrides == entry.overrides && other.product == entry.product &&
               other.statement->text != entry.statement->text;
    });
    if (differs)
        LogProcess::Error(CExecStatus::Failed,
                          "There are two different texts for the statement " + id + "; the first one is used.");
    else
        known.push_back(std::move(entry));
}

// Reads the statements in a text, and adds `prefix` to their names.
void addAll(const void* owner, bool overrides, const std::string& prefix, std::string_view text) {
    constexpr std::string_view mark = "-- name:";
    for (auto at = text.find(mark); at != std::string_view::npos;) {
        // The search starts at the dash of the current mark, so the leading newline in the pattern
        // keeps it from finding this mark again.
        const auto next = text.find("\n-- name:", at);
        std::string_view part =
            text.substr(at + mark.size(), next == std::string_view::npos ? next : next - at - mark.size());
        at = next == std::string_view::npos ? next : next + 1;

        std::string_view name = trimmed(part.substr(0, part.find('\n')));
        part.remove_prefix(std::min(part.find('\n'), part.size()));
        std::optional<Product> product;
        // For "all [sqlite]" the bracket is at 4, so the product is Sqlite and the name is "all".
        if (const auto bracket = name.find('['); bracket != std::string_view::npos) {
            product = name.substr(bracket) == "[sqlite]" ? Product::Sqlite : Product::Postgresql;
            name = trimmed(name.substr(0, bracket));
        }

        Statement statement{std::string(trimmed(part)), parseSql(part), {}};
        // In "-- {table} = X" the name starts at 4 and "} = " is found at 9, so the name has 5
        // characters and the value starts at 13.
        std::istringstream lines(statement.text);
        for (std::string line; std::getline(lines, line);)
            if (const auto equals = line.find("} = "); line.starts_with("-- {") && equals != std::string::npos)
                statement.examples.emplace_back(line.substr(4, equals - 4), SqlText{line.substr(equals + 4)});
        add(prefix + std::string(name), {owner, overrides, product, std::make_shared<Statement>(std::move(statement))});
    }
}

void removeAll(const void* owner) {
    const std::unique_lock lock(registry().mutex);
    for (auto known = registry().entries.begin(); known != registry().entries.end();) {
        std::erase_if(known->second, [owner](const Entry& entry) { return entry.owner == owner; });
        // An id without entries is erased too, because ids() lists the keys of the map.
        known = known->second.empty() ? registry().entries.erase(known) : std::next(known);
    }
}

} // namespace

StatementFile::StatementFile(std::string_view className, std::string_view text) {
    addAll(this, false, std::string(className) + "::", text);
}

StatementFile::~StatementFile() { removeAll(this); }

std::shared_ptr<const Statement> findStatement(std::string_view id, Product product) {
    const std::shared_lock lock(registry().mutex);
    const auto known = registry().entries.find(id);
    if (known == registry().entries.end()) return nullptr;
    const Entry* best = nullptr;
    for (const Entry& entry : known->second) {
        if (entry.product && *entry.product != product) continue;
        // Ranks go from 0 to 3. An override for both products has 2 and beats a built-in text for
        // one product with 1. On a tie the entry registered first stays, as add() announces.
        const auto rank = [](const Entry& e) { return 2 * e.overrides + e.product.has_value(); };
        if (!best || rank(entry) > rank(*best)) best = &entry;
    }
    return best ? best->statement : nullptr;
}

std::vector<std::string> StatementCheck::ids() {
    const std::shared_lock lock(registry().mutex);
    std::vector<std::string> ids;
    for (const auto& [id, entries] : registry().entries) ids.push_back(id);
    return ids;
}

CSpecifyPathOf_dbgate_xml_OnlyForPlugin_WhenLoadModule::CSpecifyPathOf_dbgate_xml_OnlyForPlugin_WhenLoadModule(
    const std::string& path) {
    std::ostringstream text;
    // A file that can't be opened leaves the text empty, so nothing is registered and nothing
    // fails.
    if (std::ifstream file(path); file) text << file.rdbuf();
    addAll(this, true, "", text.str());
}

CSpecifyPathOf_dbgate_xml_OnlyForPlugin_WhenLoadModule::~CSpecifyPathOf_dbgate_xml_OnlyForPlugin_WhenLoadModule() {
    removeAll(this);
}

} // namespace dao
