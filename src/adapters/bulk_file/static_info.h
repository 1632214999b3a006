#pragma once

#include "adapter_registry/adapter_interface.h"
#include "common/nbi_records.h"
#include "zarvo_sdk/export.h"

#include <mutex>
#include <span>

namespace bulk_file {

struct StFormatFile { // describes a kind of northbound file; `key` may name another one
    EnNBFileType type;
    std::string_view key, file;
};

// What devices measure for an indicator group: the indicators that its northbound file has a column for.
class ZARVO_API GroupFormats {
public:
    explicit GroupFormats(std::span<const StFormatFile> files) : m_files(files) {}
    u32 fillCapItemList(const stCollectionTask&, std::set<int>& items); // none is a failure

private:
    using CapItems = std::map<u32, int>; // by indicator
    u32 load(u32 indicatorGrpId, CapItems&) const;

    const std::span<const StFormatFile> m_files;
    std::mutex m_lock;
    std::map<u32, CapItems> m_groups; // those that could be loaded
};

} // namespace bulk_file
