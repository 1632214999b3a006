#include "adapters/pw/CGetFileStrategy.h"

#include "common/result_codes.h"
#include "pm_common/clock.h"
#include "tracelog/tracelog.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <optional>
#include <unordered_map>

namespace pw {

namespace CGetFileStrategy {

namespace {

constexpr std::string_view kDualLoss = "dualloss.txt"; // a single file that is overwritten each time
constexpr std::size_t kExtension = 4;
constexpr std::chrono::minutes kSameDigit{40}; // the same digit is used again after 45 minutes, three files later

struct FileName {
    std::string mainPart; // including the "_"
    int index;
};

std::optional<FileName> getMainPartAndIndex(const std::string& name) {
    if (name.empty()) return std::nullopt;
    const char* const fault = name.size() < kExtension + 2                ? ": Invalid FileName, Less than 6 characters"
                              : name[name.size() - kExtension - 2] != '_' ? ": file name error!"
                                                                          : nullptr;
    if (fault) {
        LogProcess::Error(rc::Failed, name + fault);
        return std::nullopt;
    }
    const std::size_t digit = name.size() - kExtension - 1;
    return FileName{name.substr(0, digit), name[digit] - '0'};
}

std::map<std::string, std::vector<int>> groupByMainPart(const Names& names) {
    std::map<std::string, std::vector<int>> groups;
    for (const std::string& name : names)
        if (const auto parts = getMainPartAndIndex(name)) groups[parts->mainPart].push_back(parts->index);
    return groups;
}

std::optional<int> newestOf(const std::string& mainPart, const std::vector<int>& indexes) {
    if (indexes.size() == 1) return indexes[0];
    if (indexes.size() > 2) {
        LogProcess::Warn("More than 2 files using this file name: " + mainPart);
        return std::nullopt;
    }
    switch (const int sum = indexes[0] + indexes[1]) { // of two digits, the later one is the successor of the other
    case 1: return 1;
    case 2: return 0;
    case 3: return 2;
    default: LogProcess::Warn("Device error: " + mainPart + " iIndexSum = " + std::to_string(sum)); return std::nullopt;
    }
}

// There is only one index for all files of a device. After another file has arrived, a file that failed counts as
// fetched too.
class LastIndexes {
public:
    std::optional<int> getLastGotIndex(u32 devId) { // nullopt: the device's files have not been seen for too long
        const std::lock_guard lock(m_lock);
        const auto found = m_indexes.find(devId);
        const bool isKnown =
            found != m_indexes.end() && CollectClock::instance().steady() - found->second.seen < kSameDigit;
        return isKnown ? std::optional(found->second.index) : std::nullopt;
    }
    void setLastGotIndex(u32 devId, int index) {
        const std::lock_guard lock(m_lock);
        m_indexes[devId] = {index, CollectClock::instance().steady()};
    }

private:
    struct Seen {
        int index;
        std::chrono::steady_clock::time_point seen;
    };
    std::mutex m_lock;
    std::unordered_map<u32, Seen> m_indexes;
};

LastIndexes& fetched() {
    static auto& instance = *new LastIndexes;
    return instance;
}

} // namespace

Names whichFileToGet(u32 devId, const Names& listed, bool& notChanged) {
    Names chosen;
    const char* const extension = !listed.empty() && listed[0].find(".dat") != std::string::npos ? ".dat" : ".txt";
    for (const auto& [mainPart, indexes] : groupByMainPart(listed)) {
        const std::optional<int> index = newestOf(mainPart, indexes);
        if (!index) continue;
        if (fetched().getLastGotIndex(devId) == index) {
            LogProcess::Warn("File not changed " + mainPart + std::to_string(*index));
            notChanged = true;
            fetched().setLastGotIndex(devId, *index);
            continue;
        }
        chosen.push_back(mainPart + static_cast<char>('0' + *index) + extension);
    }
    for (const std::string& name : listed)
        if (name.find(kDualLoss) != std::string::npos && std::ranges::find(chosen, name) == chosen.end())
            chosen.push_back(name);
    return chosen;
}

void setFileHavegot(u32 devId, const std::string& name) {
    LogProcess::Warn(name + " have gotten!");
    if (const auto parts = getMainPartAndIndex(name)) fetched().setLastGotIndex(devId, parts->index);
}

} // namespace CGetFileStrategy

} // namespace pw
