#pragma once

#include "collect_core/collections/first_load.h"
#include "common/collection_records.h"
#include "common/result_codes.h"
#include "snmp_collector/collections/CSnmpCollDBEngine.h"

#include <list>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <unordered_map>

// All collections of this process, by key. A record is shared with the schedule's collect task, so changes made here
// are visible there. A data and a threshold collection with the same key are merged into an entry of type 2 as long as
// their monitor plans match.
class CMonitoringCollTaskMgr {
public:
    static CMonitoringCollTaskMgr& getInstance();

    // Whether the stored collections are loaded.
    void setInitialized(bool initialised) { FirstLoad::getInstance().setDone(initialised); }
    bool isInitialized() const { return FirstLoad::getInstance().isDone(); }

    // ---- queries. A key also finds a merged entry, or else the entry of the other type

    u32 isCollectionAlreadySet(const structCollectionIndex&, u32& neId); // of any type
    bool isRegistered(const structCollectionIndex&, EnCollectionType);   // of this type, separately or merged
    u32 getCollectionInfo(const _stPMCollectionInfo& wanted, _stPMCollectionInfo& found);
    u32 getMibIndex(const _stPMCollectionInfo& wanted, std::string& mibIndex); // of the same type or a merged entry
    u32 getResourceID(const std::string& mibIndex, std::string& resId);        // not used
    CollectionList getCollectionListForDev(u32 neId); // separate entries for each type, even if they are merged
    u32 getMibOIDInfoByOid(const std::string& oid, std::shared_ptr<const MibOIDInfo>&); // cached

    // ---- changes

    // Collections that already exist, or that were merged with the other type, are returned in `known`.
    // rc::CollectionExists: one is a duplicate; rc::CollectionsMerged: one was merged.
    Result insertCollection(const std::list<CollectionRef>&, std::list<CollectionRef>& known);
    void deleteCollection(const structCollectionIndex&);
    bool mergeCollection(const structCollectionIndex&);
    bool splitCollection(const _stPMCollectionInfo& part, CollectionRef& separated);

    Result updateCollTmplId(const CollectionList&, CollectionList& notFound, u32 oldTmplId, u32 newTmplId);
    Result updateCollResourceInfo(const CollectionList&, CollectionList& notFound); // resource names
    void updateEnableFormula(const structCollectionIndex&, const std::string& formula);
    Result updateResMibIndex(const std::list<StResMibIndex>&);            // also notifies the schedule
    void updateCollectionHaapTrafficLimit(u32 tmplId, long double limit); // the same
    void updateCollExportStatus(const _stPMCollectionInfo&);
    void setTimerForCollSchedule(); // starts the ticks of the schedules

private:
    using Map = std::map<structCollectionIndex, CollectionRef>;
    using Index = std::unordered_multimap<std::string_view, Map::value_type*>; // by the key's resource
    struct ByKey {
        bool operator()(const Map::value_type* a, const Map::value_type* b) const { return a->first < b->first; }
    };

    // The caller must hold the lock:
    Map::iterator find(const structCollectionIndex&);
    Map::iterator findExactly(structCollectionIndex key, EnCollectionType type);
    void insert(const CollectionRef&);
    Result insertOtherHalf(const CollectionRef&, Map::iterator, std::list<CollectionRef>& known);
    Result insertKnown(const CollectionRef&, const CollectionRef& registered, std::list<CollectionRef>& known);
    void erase(Map::iterator);
    void rekey(Map::iterator, EnCollectionType);
    template <class F> int forResource(const std::string& resId, F change);

    CollectionList getQDVSCollections(const _stPMCollectionInfo& wanted, u32& code);
    void notifySchedule(const CollectionList& changed);

    std::mutex m_lock; // never held during a query
    Map m_collections;
    Index m_byResource;
    std::unordered_map<u32, std::set<Map::value_type*, ByKey>> m_byNE;
    Cache<std::string, MibOIDInfo> m_mibOids;
};

// The MIB index of a traffic collection contains the values of its formula's placeholders.
std::string haapPlaceholderValues(long double limit);
