#include "bulk_engine/uploads/CCommonFunctions.h"

#include "pm_common/whole_number.h"

#include <array>
#include <cstdlib>

namespace {

int numberAt(std::string_view text) { return static_cast<int>(std::strtol(std::string(text).c_str(), nullptr, 10)); }

// Reads the indexes from "<a>:<index>,<b>:<index>".
void readIndexes(std::string_view text, std::set<int>& indexes) {
    forEachPiece(text, ",", [&](std::string_view piece) {
        int group = 0, index = -1;
        char separator = 0;
        if (std::sscanf(std::string(piece).c_str(), "%d%c%d", &group, &separator, &index) < 3) index = -1;
        indexes.insert(index);
    });
}

// Returns the destination file in a trap's text. The rest has its own separators.
std::string_view fileOf(std::string_view text) { return text.substr(0, text.find('@')); }

} // namespace

CCommonFunctions* CCommonFunctions::getInstance() {
    static CCommonFunctions instance;
    return &instance;
}

u32 CCommonFunctions::getTaskKeyFromFileName(const std::string& name, StTaskKey& key) {
    if (name.empty()) return rc::Failed;
    const std::pair<char, u32*> fields[] = {
        {'D', &key.nDevId}, {'G', &key.nGranularity}, {'T', &key.nTmplID}, {'I', &key.nIndiGrpID}};
    for (const auto& [letter, field] : fields) {
        const std::size_t at = name.find(letter);
        if (at == std::string::npos) continue;
        if (letter != 'I' && name.find('_', at) == std::string::npos) return rc::Failed;
        *field = static_cast<u32>(std::strtol(name.c_str() + at + 1, nullptr, 10));
    }
    return rc::Ok;
}

void CCommonFunctions::parseBulkFileName(const std::string& text, int& devId, std::set<int>& indexes) {
    constexpr std::string_view marker = "Y1731_EXT";
    std::string_view head = fileOf(text);
    const std::size_t last = head.rfind('|');
    const std::string_view tail = last == std::string_view::npos ? std::string_view() : head.substr(last + 1);
    head = head.substr(0, last == std::string_view::npos ? 0 : last + 1);
    if (const std::size_t at = head.find(marker); at != std::string_view::npos)
        head.remove_prefix(std::min(at + marker.size() + 1, head.size()));

    devId = 0;
    int field = 0;
    for (std::size_t end; (end = head.find('|')) != std::string_view::npos; head.remove_prefix(end + 1))
        if (++field == 3) devId = numberAt(head.substr(0, end));
    if (devId != 0) readIndexes(tail, indexes);
}

void CCommonFunctions::parseBulkFilePath(const std::string& text, std::set<int>& indexes) {
    const std::string_view file = fileOf(text);
    const std::size_t last = file.rfind('|');
    readIndexes(last == std::string_view::npos ? std::string_view() : file.substr(last + 1), indexes);
}
