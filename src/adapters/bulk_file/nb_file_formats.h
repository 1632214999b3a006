#pragma once

#include "adapter_registry/adapter_interface.h"
#include "pm_common/nbi_format.h"

#include <algorithm>
#include <array>
#include <memory>
#include <mutex>
#include <set>
#include <span>

namespace bulk_file {

// None: the group isn't in any northbound file.
ZARVO_API EnNBFileType getNBFileTypeByIndicatorGrpId(u32 indicatorGrpId);

struct StFormatFile { // describes a kind of northbound file; `key` can refer to another one
    EnNBFileType type;
    std::string_view key, file;
};

// Formats that several families use.
inline constexpr auto kCommonFormats = std::to_array<StFormatFile>({
    {EnNBFileType::Dsl, "PMS_NB_DLM_DSL_FORMAT_FILE", "NB_DLM_DSL_Format.xml"},
    {EnNBFileType::Segment, "PMS_NB_DLM_SEG_FORMAT_FILE", "NB_DLM_SEGMENT_Format.xml"},
    {EnNBFileType::Eth, "PMS_NB_DLM_CVLAN_ETH_FORMAT_FILE", "NB_DLM_CVALN_ETH_Format.xml"},
    {EnNBFileType::GponUni, "PMS_NB_DLM_GPON_UNI_FORMAT_FILE", "NB_DLM_GPON_UNI_Format.xml"},
    {EnNBFileType::GponOnt, "PMS_NB_DLM_GPON_ONT_FORMAT_FILE", "NB_DLM_GPON_ONT_Format.xml"},
    {EnNBFileType::GponOntEth, "PMS_NB_DLM_GPON_ONT_ETH_FORMAT_FILE", "NB_DLM_GPON_ONT_ETH_Format.xml"},
    {EnNBFileType::EponUni, "PMS_NB_DLM_EPON_UNI_FORMAT_FILE", "NB_DLM_EPON_UNI_Format.xml"},
    {EnNBFileType::EponOnt, "PMS_NB_DLM_EPON_ONT_FORMAT_FILE", "NB_DLM_EPON_ONT_Format.xml"},
    {EnNBFileType::EponOntEth, "PMS_NB_DLM_EPON_ONT_ETH_FORMAT_FILE", "NB_DLM_EPON_ONT_ETH_Format.xml"},
});
template <std::size_t Own> constexpr auto withCommonFormats(const StFormatFile (&own)[Own]) {
    std::array<StFormatFile, kCommonFormats.size() + Own> all;
    std::ranges::copy(own, std::ranges::copy(kCommonFormats, all.begin()).out);
    return all;
}

// By column: texts from devices, and their replacements in northbound files.
using OssTexts = std::map<std::string, std::string, std::less<>>;
using OssValues = std::map<std::string, OssTexts>;

struct StFileFormat : StNBFileFormat { // its columns have the names of indicators
    std::map<u32, int> capItems;       // counters on the device, by indicator
    OssValues ossValues;
};
using FormatPtr = std::shared_ptr<const StFileFormat>;

// The layout of a family's northbound files, and what its devices measure for them.
class ZARVO_API GroupFormats {
public:
    enum class Names { IndicatorIds, AsReported }; // how format files identify the measured columns
    explicit GroupFormats(std::span<const StFormatFile> files, Names names = Names::IndicatorIds)
        : m_files(files),
          m_names(names) {}

    FormatPtr format(EnNBFileType); // null: there is none, or it can't be read at the moment
    Result fillCapItemList(const stCollectionTask&, std::set<int>& items); // an empty result is a failure

private:
    FormatPtr load(const StFormatFile&) const;

    const std::span<const StFormatFile> m_files;
    const Names m_names;
    std::mutex m_lock;
    std::map<EnNBFileType, FormatPtr> m_formats; // those that could be read
};

} // namespace bulk_file
