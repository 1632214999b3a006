#pragma once

#include "adapter_registry/adapter_interface.h"
#include "pm_common/nbi_format.h"

#include <memory>
#include <mutex>
#include <set>
#include <span>

namespace bulk_file {

ZARVO_API EnNBFileType getNBFileTypeByIndicatorGrpId(u32 indicatorGrpId); // None: the group is in no northbound file

struct StFormatFile { // describes a kind of northbound file; `key` may name another one
    EnNBFileType type;
    std::string_view key, file;
};

// By column: texts that devices report, and what stands for them in northbound files.
using OssTexts = std::map<std::string, std::string, std::less<>>;
using OssValues = std::map<std::string, OssTexts>;

struct StFileFormat : StNBFileFormat { // its columns have the indicators' names
    std::map<u32, int> capItems;       // counters on the device, by indicator
    OssValues ossValues;
};
using FormatPtr = std::shared_ptr<const StFileFormat>;

// What a family's northbound files look like, and what its devices measure for them.
class ZARVO_API GroupFormats {
public:
    enum class Names { OfIndicators, IndicatorIds }; // what the format files have
    explicit GroupFormats(std::span<const StFormatFile> files, Names names = Names::IndicatorIds)
        : m_files(files),
          m_names(names) {}

    FormatPtr format(EnNBFileType);                                        // null: none, or it cannot be read now
    Result fillCapItemList(const stCollectionTask&, std::set<int>& items); // none is a failure

private:
    FormatPtr load(const StFormatFile&) const;

    const std::span<const StFormatFile> m_files;
    const Names m_names;
    std::mutex m_lock;
    std::map<EnNBFileType, FormatPtr> m_formats; // those that could be read
};

} // namespace bulk_file
