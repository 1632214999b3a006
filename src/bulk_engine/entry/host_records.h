#pragma once

#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"

#include <list>
#include <map>
#include <mutex>
#include <utility>

// Records that the host of the bulk collector registers. They are for outside callers.

struct StHostCallBack {
    u32 id = 0;
    void* address = nullptr;
};
class ZARVO_API CRegisterCallBack {
public:
    static CRegisterCallBack* getInstance();
    void registerCallBack(const std::list<StHostCallBack>&); // for each id, the first address is kept
    void* getCallBack(u32 id) const;                         // null: none

private:
    mutable std::mutex m_lock;
    std::map<u32, void*> m_mapCallBack;
};

struct StCollectionMode {
    int firstKey = 0, secondKey = 0;
    u32 mode = 0;
};
class ZARVO_API CCollectionModeInfo {
public:
    static CCollectionModeInfo* getInstance();
    void setMode(u32 mode);                              // for all pairs without a mode of their own
    void addModeMap(const std::list<StCollectionMode>&); // for each pair, the first mode is kept
    u32 getMode(std::pair<int, int> keys) const;

private:
    mutable std::mutex m_lock;
    u32 m_nDefaultMode = 0;
    std::map<std::pair<int, int>, u32> m_mapCollectionMode;
};
