#include "bulk_engine/entry/host_records.h"

CRegisterCallBack* CRegisterCallBack::getInstance() {
    static CRegisterCallBack instance;
    return &instance;
}
void CRegisterCallBack::registerCallBack(const std::list<StHostCallBack>& callBacks) {
    const std::lock_guard lock(m_lock);
    for (const auto& [id, address] : callBacks) m_mapCallBack.try_emplace(id, address);
}
void* CRegisterCallBack::getCallBack(u32 id) const {
    const std::lock_guard lock(m_lock);
    const auto found = m_mapCallBack.find(id);
    return found != m_mapCallBack.end() ? found->second : nullptr;
}

CCollectionModeInfo* CCollectionModeInfo::getInstance() {
    static CCollectionModeInfo instance;
    return &instance;
}
void CCollectionModeInfo::setMode(u32 mode) {
    const std::lock_guard lock(m_lock);
    m_nDefaultMode = mode;
}
void CCollectionModeInfo::addModeMap(const std::list<StCollectionMode>& modes) {
    const std::lock_guard lock(m_lock);
    for (const auto& [first, second, mode] : modes) m_mapCollectionMode.try_emplace({first, second}, mode);
}
u32 CCollectionModeInfo::getMode(std::pair<int, int> keys) const {
    const std::lock_guard lock(m_lock);
    const auto found = m_mapCollectionMode.find(keys);
    return found != m_mapCollectionMode.end() ? found->second : m_nDefaultMode;
}
