#pragma once

#include "pm_common/database.h"

enum class EnAbnormal : u32 {
    NoIndicators = 0,
    NoMibIndex = 8,
    DeviceFailed = 16,
    ActivationRefused = 18,
    TaskNotSetUp = 19
};

// Why collections don't work, for operators. A request can have thousands of entries, so the destructor stores them all
// at once.
class ZARVO_API AbnormalCollections {
public:
    AbnormalCollections() = default;
    AbnormalCollections(const AbnormalCollections&) = delete;
    ~AbnormalCollections();
    void add(const _stPMCollectionInfo& collection, EnAbnormal why, u32 code) {
        m_collections.push_back({collection.oCollectionIndex, static_cast<u32>(why), code});
    }

private:
    std::list<StAbnormalInst> m_collections;
};
