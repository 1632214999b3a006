#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"

#include <compare>
#include <list>
#include <map>
#include <set>
#include <shared_mutex>

struct StTmplAttr {
    int type = 0; // 1 LM, 2 DM
    int value = 0;
};
struct StY1731InfoKey {
    u32 ulIndicatorID = 0;
    int type = 0, value = 0; // of an attribute
    auto operator<=>(const StY1731InfoKey&) const = default;
};

// Caches the parts of templates that collect tasks need. Everything is read once; a task's template is read again after
// removeTmplIdFromCache.
class ZARVO_API CBulkCache {
public:
    static CBulkCache* getInstance();

    u32 getTmplIdFromKey(StTaskKey&); // sets nTmplID, for adapters whose file names don't contain it
    void removeTmplIdFromCache(const StTaskKey&);

    u32 getTemplateAttr(u32 tmplId, std::list<StTmplAttr>&);
    void reloadTemplateAttr(u32 tmplId);

    bool isCachedId(u32 indiGrpId) const;                  // whether it is a group of Y.1731 indicators
    std::string getY1731Info(const StY1731InfoKey&) const; // the formula that replaces the indicator's own, or empty

    CBulkCache();

private:
    u32 loadY1731Info();
    static u32 getTemplateAttrInfo(u32 tmplId, std::list<StTmplAttr>&);

    struct StTmplIdKey {
        u32 ulDevID, ulGranularity, ulIndiGrpID;
        auto operator<=>(const StTmplIdKey&) const = default;
    };
    std::shared_mutex m_lock; // never held during a query
    std::map<u32, std::list<StTmplAttr>> m_mapTmplAttr;
    std::map<StTmplIdKey, u32> m_mapTmplId;
    std::map<StY1731InfoKey, std::string> m_mapY1731Info; // this and the next member never change
    std::set<u32> m_setY1731IndiGrp;
};
