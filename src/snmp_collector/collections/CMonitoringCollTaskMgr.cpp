/*
 * Keeps the registered collections in a map and changes them under one lock. Each entry also sits
 * in two indexes, by resource and by NE, whose pointers lead into the map's nodes, so entries come
 * and go through insert(), erase() and rekey(), which keep the three containers in step. New
 * collections are inserted, matched with a known entry or merged with the entry of the other type;
 * splitting and deleting undo a merge. Queries read the map and in some cases ask the database
 * instead. Changes of the MIB index are first made in the map and then sent to the schedule, after
 * the lock is released.
 */
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"

#include "collect_core/collections/loading.h"
#include "common/constants.h"
#include "data_store/library.h"
#include "loggers/pms_logger.h"
#include "pm_common/clock.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collection_tasks/CSnmpCollectTaskCommon.h"
#include "snmp_collector/realtime/CRTPScheduleTask.h"
#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"

#include <algorithm>
#include <utility>

using enum EnCollectionType;

namespace {

constexpr int kExcludedMainType = 0x05000140, kExcludedSubType = 2;

// Some collections keep the MIB index that they were created with, as their rows do.
bool keepsMibIndex(const _stPMCollectionInfo& record) {
    // One of the three conditions is enough. updateResMibIndex() skips such a record and does not
    // count it as changed.
    return record.oPMRes.nMainType == kExcludedMainType || record.oPMRes.nSubType == kExcludedSubType ||
           record.oCollectionIndex.ulIndiGroupID == kHaapGroup;
}

// Copies missing templates with their status, and from a data collection the MIB index and the export mark.
void takeOtherHalf(_stPMCollectionInfo& survivor, const _stPMCollectionInfo& other) {
    // A template of 0 means that the half is missing. A half that the survivor already has stays
    // as it is, so with templates 7 and 0 against 8 and 9 the survivor ends with 7 and 9.
    for (const EnCollectionType half : {Data, Tca})
        if (templateOf(survivor, half) == 0) {
            templateOf(survivor, half) = templateOf(other, half);
            statusOf(survivor, half) = statusOf(other, half);
        }
    // The MIB index and the mark of a merged entry belong to its data half. They overwrite what
    // the survivor had, even if that was not empty, while a threshold collection never passes on
    // its own.
    if (other.oCollectionIndex.enColType != Data) return;
    survivor.oPMRes.strMibIndex = other.oPMRes.strMibIndex;
    survivor.oCollectionIndex.strMibIndex = other.oCollectionIndex.strMibIndex;
    survivor.usQDVSInstance = other.usQDVSInstance;
}

// Clears the template along with the status, because hasPart() and takeOtherHalf() recognise a
// missing half by its template of 0.
void dropPart(_stPMCollectionInfo& record, EnCollectionType type) {
    templateOf(record, type) = 0;
    statusOf(record, type) = EnCollectionStatus::NotStarted;
}

// Only the data and threshold halves can be missing; for other types the answer is true without a
// look at the record.
bool hasPart(const _stPMCollectionInfo& record, EnCollectionType type) {
    return (type != Data && type != Tca) || templateOf(record, type) != 0;
}

// mergeCollection() requires all three values to agree, since a merged entry has room for only one
// plan.
bool samePlan(const _stPMCollectionInfo& a, const _stPMCollectionInfo& b) {
    return a.uScheduleID == b.uScheduleID && a.varStartTime == b.varStartTime && a.varEndTime == b.varEndTime;
}

// Types without a counterpart, such as DataAndTca, are returned unchanged. Callers use that
// equality to notice that there is no other half.
EnCollectionType otherType(EnCollectionType type) { return type == Data ? Tca : type == Tca ? Data : type; }

// Compares keys. Type 2 matches both types, and an empty MIB index matches any.
bool matches(const structCollectionIndex& record, const structCollectionIndex& wanted) {
    // The test is not symmetric: a merged record fits a wanted data or threshold key, but a wanted
    // key of type 2 fits only a merged record.
    return record.ulGranularity == wanted.ulGranularity && record.ulIndiGroupID == wanted.ulIndiGroupID &&
           record.strResID == wanted.strResID &&
           (record.enColType == DataAndTca || record.enColType == wanted.enColType) &&
           (record.strMibIndex.empty() || wanted.strMibIndex.empty() || record.strMibIndex == wanted.strMibIndex);
}

} // namespace

std::string haapPlaceholderValues(long double limit) {
    // The limit is clamped before the cast because converting a value outside the range of u32 is
    // undefined. 1500.9 becomes 1500, -3 becomes 0 and 5000000000 becomes 4294967295.
    const u32 whole = limit >= 0 ? static_cast<u32>(std::min(limit, 4294967295.0L)) : 0; // 0 also if it is not a number
    return '/' + std::string(TRAFFIC_LIMIT) + '=' + std::to_string(whole) + '/' + std::string(GRANULARITY) + "=5";
}

CMonitoringCollTaskMgr& CMonitoringCollTaskMgr::getInstance() {
    static CMonitoringCollTaskMgr instance;
    return instance;
}

// ---- the map and its index

CMonitoringCollTaskMgr::Map::iterator CMonitoringCollTaskMgr::findExactly(structCollectionIndex key,
                                                                          EnCollectionType type) {
    // The key is taken by value since its type is replaced here. It has to pass through
    // withoutInstance() just as in insert(), or it would not equal the stored key.
    key.enColType = type;
    return m_collections.find(withoutInstance(std::move(key)));
}

CMonitoringCollTaskMgr::Map::iterator CMonitoringCollTaskMgr::find(const structCollectionIndex& key) {
    // The order is the preference: the entry of the same type, then the merged one, then the other
    // type. Callers that must not accept the other type have to check the type of the result. A
    // key of type 2 finds only a merged entry.
    for (const EnCollectionType type : {key.enColType, DataAndTca, otherType(key.enColType)})
        if (const auto found = findExactly(key, type); found != m_collections.end()) return found;
    return m_collections.end();
}

void CMonitoringCollTaskMgr::insert(const CollectionRef& collection) {
    structCollectionIndex key = withoutInstance(collection->get()->oCollectionIndex);
    // An entry with the same key is removed first, since emplace() would otherwise keep the old
    // collection and the indexes would get a second pointer to the same node.
    const auto known = m_collections.find(key);
    if (known != m_collections.end()) erase(known);
    const auto place = m_collections.emplace(std::move(key), collection).first;
    // The index key is a view of the string inside the map node. Nodes of a std::map do not move,
    // so view and pointer stay valid until this entry is erased.
    m_byResource.emplace(place->first.strResID, &*place);
    m_byNE[collection->get()->oPMRes.uNeID].insert(&*place);
}

void CMonitoringCollTaskMgr::erase(Map::iterator entry) {
    // The indexes are cleaned before the map, because their views and the ordering of the NE sets
    // read the key in the node that the last line destroys.
    auto [first, last] = m_byResource.equal_range(entry->first.strResID);
    m_byResource.erase(std::find_if(first, last, [&](const auto& known) { return known.second == &*entry; }));
    // The record's uNeID leads back to the set chosen in insert(), so it must not change while the
    // collection is registered.
    const auto ofNE = m_byNE.find(entry->second->get()->oPMRes.uNeID);
    ofNE->second.erase(&*entry);
    if (ofNE->second.empty()) m_byNE.erase(ofNE);
    m_collections.erase(entry);
}

void CMonitoringCollTaskMgr::rekey(Map::iterator entry, EnCollectionType type) {
    // This copy keeps the collection alive while it is in no container. The type is changed
    // between erase() and insert() because insert() builds the new key from the record. Afterwards
    // the iterator passed in is invalid, and an entry that already had the new key is replaced.
    const CollectionRef collection = entry->second;
    erase(entry);
    collection->change([type](_stPMCollectionInfo& record) { record.oCollectionIndex.enColType = type; });
    insert(collection);
}

template <class F> int CMonitoringCollTaskMgr::forResource(const std::string& resId, F change) {
    // Counts the entries for which the callback returns true. The callback may change records but
    // must not insert, erase or rekey, as that would alter the index during the loop.
    int changed = 0;
    const auto [first, last] = m_byResource.equal_range(resId);
    for (auto entry = first; entry != last; ++entry) changed += change(entry->second->second);
    return changed;
}

// ---- queries

u32 CMonitoringCollTaskMgr::isCollectionAlreadySet(const structCollectionIndex& key, u32& neId) {
    const std::lock_guard lock(m_lock);
    bool found = false;
    // The type in the key is ignored. If several entries exist, the last one found sets neId, so a
    // merged entry takes precedence over a threshold entry, and that one over a data entry.
    // Without a match neId is left alone.
    for (const EnCollectionType type : {Data, Tca, DataAndTca})
        if (const auto entry = findExactly(key, type); entry != m_collections.end()) {
            neId = entry->second->get()->oPMRes.uNeID;
            found = true;
        }
    return found ? rc::Ok : rc::Failed;
}

bool CMonitoringCollTaskMgr::isRegistered(const structCollectionIndex& key, EnCollectionType type) {
    const std::lock_guard lock(m_lock);
    if (findExactly(key, type) != m_collections.end()) return true;
    // A merged entry counts only if it has a template for this type.
    const auto merged = findExactly(key, DataAndTca);
    return merged != m_collections.end() && hasPart(*merged->second->get(), type);
}

CollectionList CMonitoringCollTaskMgr::getQDVSCollections(const _stPMCollectionInfo& wanted, u32& code) {
    CollectionList collections;
    // The database may return more than was asked for, so the result is filtered below by the full
    // key. A failure of the query is reported to callers as rc::QueryFailed, whatever the original
    // code was.
    code =
        getQDVSCollByCollectionIndex(kSnmpCollectorProcess, g_nSnmpColProcHandle, wanted.oCollectionIndex, collections);
    if (code != rc::Ok) {
        LogProcess::Warn("Failed to get the collection info of QDVS");
        code = rc::QueryFailed;
    }
    collections.remove_if(
        [&](const CollectionPtr& c) { return !matches(c->oCollectionIndex, wanted.oCollectionIndex); });
    return collections;
}

u32 CMonitoringCollTaskMgr::getCollectionInfo(const _stPMCollectionInfo& wanted, _stPMCollectionInfo& found) {
    const structCollectionIndex& key = wanted.oCollectionIndex;
    if (wanted.usQDVSInstance == 1) { // only the remote PM system runs it, so it is only in the database
        u32 code = rc::Ok;
        const CollectionList collections = getQDVSCollections(wanted, code);
        // If several records match, the last one is taken, as in getMibIndex().
        if (!collections.empty()) found = *collections.back();
        return code;
    }
    const std::lock_guard lock(m_lock);
    if (const auto entry = find(key); entry != m_collections.end()) {
        found = *entry->second->get();
        return rc::Ok;
    }
    CPMSLogger::writeLog({EnLogLevel::Warn}, "Collection Not Found! Res id:%s, IndiGroup:%u", key.strResID.c_str(),
                         key.ulIndiGroupID);
    return rc::Failed;
}

u32 CMonitoringCollTaskMgr::getMibIndex(const _stPMCollectionInfo& wanted, std::string& mibIndex) {
    const structCollectionIndex& key = wanted.oCollectionIndex;
    {
        // The inner block releases the lock before the database is asked.
        const std::lock_guard lock(m_lock);
        const auto entry = find(key);
        // find() may fall back to the other type, whose MIB index can differ. Such an entry is not
        // accepted here, and the search goes on in the database.
        if (entry != m_collections.end() &&
            (entry->first.enColType == DataAndTca || entry->first.enColType == key.enColType)) {
            mibIndex = entry->second->get()->oPMRes.strMibIndex;
            return rc::Ok;
        }
    }
    u32 code = rc::Ok;
    const CollectionList collections = getQDVSCollections(wanted, code);
    if (code != rc::Ok) return code;
    if (!collections.empty()) {
        mibIndex = collections.back()->oPMRes.strMibIndex;
        return rc::Ok;
    }
    CPMSLogger::writeLog({EnLogLevel::Warn}, "Collection Not Found! Res id:%s, IndiGroup:%u", key.strResID.c_str(),
                         key.ulIndiGroupID);
    return rc::Failed;
}

u32 CMonitoringCollTaskMgr::getResourceID(const std::string& mibIndex, std::string& resId) {
    const std::lock_guard lock(m_lock);
    for (const auto& [key, collection] : m_collections) {
        const CollectionPtr record = collection->get();
        if (record->oPMRes.strMibIndex != mibIndex) continue;
        resId = record->oPMRes.strResID;
        return rc::Ok;
    }
    CPMSLogger::writeLog({EnLogLevel::Warn}, "Resource Id not Found! Mib Index:%s", mibIndex.c_str());
    return rc::Failed;
}

CollectionList CMonitoringCollTaskMgr::getCollectionListForDev(u32 neId) {
    CollectionList list;
    const std::lock_guard lock(m_lock);
    const auto ofNE = m_byNE.find(neId);
    if (ofNE == m_byNE.end()) return list;
    for (const Map::value_type* entry : ofNE->second) {
        const EnCollectionType type = entry->first.enColType;
        for (const EnCollectionType part : {Data, Tca}) {
            // A merged entry passes this test twice and yields a data copy and a threshold copy; a
            // separate entry yields one. The copies let the type differ from that of the
            // registered record.
            if (type != part && type != DataAndTca) continue;
            list.push_back(
                changedCopy(*entry->second->get(), [=](auto& copy) { copy.oCollectionIndex.enColType = part; }));
        }
    }
    return list;
}

u32 CMonitoringCollTaskMgr::getMibOIDInfoByOid(const std::string& oid, std::shared_ptr<const MibOIDInfo>& info) {
    // The callback fills a fresh entry from the database if the cache needs one. The caller gets
    // rc::UnknownMibOid for each kind of failure, and the original code appears only in the log.
    const u32 code = m_mibOids.get(oid, info, [&](MibOIDInfo& fresh) {
        const u32 result = CSnmpCollDBEngine::getMibOIDInfoFromDB(oid, fresh);
        fresh.strOid = oid;
        return result;
    });
    if (code == rc::Ok) return rc::Ok;
    CPMSLogger::writeLog({EnLogLevel::Error, code}, "Mib Info not found for oid %s", oid.c_str());
    return rc::UnknownMibOid;
}

// ---- changes

Result CMonitoringCollTaskMgr::insertCollection(const std::list<CollectionRef>& collections,
                                                std::list<CollectionRef>& known) {
    // The lock is held for the whole batch. Later collections see what earlier ones did, so two
    // equal ones in the same list are recognised as duplicates. The result is the last code other
    // than rc::Ok, and the remaining collections are still processed after it.
    u32 result = rc::Ok;
    const std::lock_guard lock(m_lock);
    for (const CollectionRef& collection : collections) {
        if (!collection) continue;
        const structCollectionIndex key = collection->get()->oCollectionIndex;
        const auto entry = find(key);
        u32 code = rc::Ok;
        // There are three cases: nothing is registered, this type is already covered, or only the
        // other half exists. A merged entry without a template for this type belongs to the third
        // case.
        if (entry == m_collections.end())
            insert(collection);
        else if (entry->first.enColType == key.enColType ||
                 (entry->first.enColType == DataAndTca && hasPart(*entry->second->get(), key.enColType)))
            code = insertKnown(collection, entry->second, known);
        else
            code = insertOtherHalf(collection, entry, known);
        if (code != rc::Ok) result = code;
    }
    return result;
}

Result CMonitoringCollTaskMgr::insertOtherHalf(const CollectionRef& collection, Map::iterator entry,
                                               std::list<CollectionRef>& known) {
    const CollectionRef registered = entry->second;
    // The copy of the reference above is needed because rekey() erases the entry. Merging requires
    // the same schedule and end time; the start time is not compared, and that of the registered
    // record is kept.
    const CollectionPtr record = collection->get(), old = registered->get();
    if (old->uScheduleID != record->uScheduleID || old->varEndTime != record->varEndTime) {
        insert(collection); // as separate entries, like after a split
        return rc::Ok;
    }
    if (entry->first.enColType == Tca)
        CPMSLogger::writeLog({EnLogLevel::Warn}, "TCA MIBIndex overwritten, ResourceID =%s, MibIndex for Collection:%s",
                             record->oPMRes.strResID.c_str(), record->oPMRes.strMibIndex.c_str());
    // The registered record survives, so whoever shares it sees the added half. The templates are
    // completed before the entry gets its new type.
    registered->change([&](_stPMCollectionInfo& r) { takeOtherHalf(r, *record); });
    rekey(entry, DataAndTca);
    // Runs after rekey(), so that the caller's record also receives type 2. It becomes equal to
    // the merged record but remains a separate object that is not registered.
    collection->change([merged = registered->get()](_stPMCollectionInfo& r) { r = *merged; });
    known.push_back(collection);
    return rc::CollectionsMerged;
}

Result CMonitoringCollTaskMgr::insertKnown(const CollectionRef& collection, const CollectionRef& registered,
                                           std::list<CollectionRef>& known) {
    const CollectionPtr record = collection->get(), old = registered->get();
    // The mark of a merged entry comes from its data half, so a threshold collection that meets a
    // merged entry must not overwrite it.
    const bool bringsMark = old->oCollectionIndex.enColType != DataAndTca || record->oCollectionIndex.enColType != Tca;
    // Here the new collection only updates the mark, for example from 0 to 1, and is not added to
    // `known`. Without a difference in the mark it is added. Both cases return
    // rc::CollectionExists.
    if (bringsMark && old->usQDVSInstance != record->usQDVSInstance) {
        registered->change([&](_stPMCollectionInfo& r) { r.usQDVSInstance = record->usQDVSInstance; });
        return rc::CollectionExists;
    }
    known.push_back(collection);
    if (old->uScheduleID != record->uScheduleID)
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "Collection already exists, may be in pending delete q! Res id:%s, IndiGroup:%u",
                             record->oCollectionIndex.strResID.c_str(), record->oCollectionIndex.ulIndiGroupID);
    return rc::CollectionExists;
}

void CMonitoringCollTaskMgr::deleteCollection(const structCollectionIndex& key) {
    const std::lock_guard lock(m_lock);
    const auto entry = find(key);
    if (entry == m_collections.end())
        return LogProcess::Warn("Failed to find the collection info in the Task Manager Map");
    // An entry of exactly this type is removed as a whole. What find() returned as a fallback
    // needs the checks below: an entry of the other type must survive, and a merged one loses only
    // one half.
    if (entry->first.enColType == key.enColType) return erase(entry);
    if (entry->first.enColType != DataAndTca)
        return LogProcess::Warn(
            "Failed to find the collection info in the Task Manager Map.The enColType is not same.");
    // A type without a counterpart cannot leave a half behind, so the merged entry goes
    // completely.
    if (otherType(key.enColType) == key.enColType) return erase(entry);
    // Deleting the threshold half of a merged entry clears its template and status, and the entry
    // lives on as a data collection with the same shared record.
    entry->second->change([&](_stPMCollectionInfo& record) { dropPart(record, key.enColType); });
    rekey(entry, otherType(key.enColType));
}

bool CMonitoringCollTaskMgr::mergeCollection(const structCollectionIndex& key) {
    const std::lock_guard lock(m_lock);
    // The entry with the type of the given key survives and keeps its shared record; the other one
    // is absorbed. For a type without a counterpart both lookups give the same entry, which is
    // refused below.
    const auto survivor = findExactly(key, key.enColType), other = findExactly(key, otherType(key.enColType));
    if (survivor == m_collections.end() || other == m_collections.end() || survivor == other ||
        !samePlan(*survivor->second->get(), *other->second->get())) {
        LogProcess::Warn("Failed to find the collection info in the Task Manager Map to Merge");
        return false;
    }
    // Holds the other record beyond its removal from the map. Erasing it does not invalidate the
    // survivor's iterator, as a std::map only invalidates iterators to the erased element.
    const CollectionPtr absorbed = other->second->get();
    survivor->second->change([&](_stPMCollectionInfo& record) { takeOtherHalf(record, *absorbed); });
    erase(other);
    rekey(survivor, DataAndTca);
    return true;
}

bool CMonitoringCollTaskMgr::splitCollection(const _stPMCollectionInfo& part, CollectionRef& separated) {
    const std::lock_guard lock(m_lock);
    const auto entry = findExactly(part.oCollectionIndex, DataAndTca);
    if (entry == m_collections.end()) {
        LogProcess::Warn("Failed to find the collection info in the Task Manager Map to Split");
        return false;
    }
    // Types other than Data are treated as a request to separate the threshold half.
    const EnCollectionType type = part.oCollectionIndex.enColType == Data ? Data : Tca;
    const CollectionPtr merged = entry->second->get();
    // The plan and the status come from the caller, while the resource data, the NE and the
    // template come from the merged record. The template has to be read before the registered
    // record drops this half.
    _stPMCollectionInfo record = part;
    record.oPMRes = merged->oPMRes;
    record.oCollectionIndex.uNeID = merged->oCollectionIndex.uNeID;
    templateOf(record, type) = templateOf(*merged, type);
    dropPart(record, otherType(type));

    // The registered record stays with the other half, and the separated one gets a shared record
    // of its own. Splitting off the threshold half of templates 7 and 9 leaves a data entry with 7
    // and creates a threshold entry with 9.
    entry->second->change([type](_stPMCollectionInfo& r) { dropPart(r, type); });
    rekey(entry, otherType(type));
    separated = std::make_shared<CSharedRecord<_stPMCollectionInfo>>(std::move(record));
    insert(separated);
    return true;
}

Result CMonitoringCollTaskMgr::updateCollTmplId(const CollectionList& collections, CollectionList& notFound,
                                                u32 oldTmplId, u32 newTmplId) {
    u32 result = rc::Ok;
    for (const CollectionPtr& collection : collections) {
        const structCollectionIndex& key = collection->oCollectionIndex;
        bool found = false;
        {
            // The lock is taken anew for each collection and released before
            // updateTemplateIDbyResIDTypeID(), which is called whether or not an entry was found.
            const std::lock_guard lock(m_lock);
            const auto fits = [&](Map::iterator e) {
                return e != m_collections.end() && matches(e->second->get()->oCollectionIndex, key);
            };
            // The entry of the same type is preferred, then the merged one. An entry of the other
            // type is never changed here, which is why find() is not used.
            auto entry = findExactly(key, key.enColType);
            if (!fits(entry)) entry = findExactly(key, DataAndTca);
            if ((found = fits(entry)))
                entry->second->change([&](_stPMCollectionInfo& record) {
                    // A threshold key changes only the threshold template. Other keys change
                    // uTmplID, and uTCATmplID only if it held the old template. With 5 replaced by
                    // 8, a data key turns 5 and 5 into 8 and 8, but 5 and 6 into 8 and 6.
                    if (key.enColType != Tca) record.uTmplID = newTmplId;
                    if (key.enColType == Tca || record.uTCATmplID == oldTmplId) record.uTCATmplID = newTmplId;
                });
        }
        updateTemplateIDbyResIDTypeID(key.strResID, key.ulGranularity, key.ulIndiGroupID, newTmplId);
        // A collection with a nonzero mark may be missing from the map without being reported.
        if (found || collection->usQDVSInstance != 0) continue;
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Resource with Template Id:%u Not Found! Res id:%s, IndiGroup:%u",
                             oldTmplId, key.strResID.c_str(), key.ulIndiGroupID);
        notFound.push_back(collection);
        result = rc::NotRegistered;
    }
    return result;
}

Result CMonitoringCollTaskMgr::updateCollResourceInfo(const CollectionList& collections, CollectionList& notFound) {
    u32 result = rc::Ok;
    const std::lock_guard lock(m_lock);
    for (const CollectionPtr& collection : collections) {
        // The name belongs to the resource, so its entries of each type and indicator group are
        // renamed together.
        const int renamed = forResource(collection->oPMRes.strResID, [&](const CollectionRef& registered) {
            registered->change([&](_stPMCollectionInfo& r) { r.oPMRes.strResName = collection->oPMRes.strResName; });
            return true;
        });
        if (renamed > 0) continue;
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Resource Not Found! Res id:%s, IndiGroup:%u",
                             collection->oCollectionIndex.strResID.c_str(), collection->oCollectionIndex.ulIndiGroupID);
        notFound.push_back(collection);
        result = rc::NotRegistered;
    }
    return result;
}

void CMonitoringCollTaskMgr::updateEnableFormula(const structCollectionIndex& key, const std::string& formula) {
    const std::lock_guard lock(m_lock);
    if (const auto entry = find(key); entry != m_collections.end())
        entry->second->change([&](_stPMCollectionInfo& r) { r.oPMRes.strEnableFormula = formula; });
}

void CMonitoringCollTaskMgr::notifySchedule(const CollectionList& changed) {
    // The changes in the map are kept even if sending fails; that is only logged. An empty list
    // sends nothing.
    if (!changed.empty() && !sendCollectTaskList(makeCollectTaskList(changed, EnCollectTaskOper::MibIndex)))
        LogProcess::Warn("Send internal msg in updateCollectionState");
}

Result CMonitoringCollTaskMgr::updateResMibIndex(const std::list<StResMibIndex>& resources) {
    u32 result = rc::Ok;
    CollectionList changed;
    {
        const std::lock_guard lock(m_lock);
        for (const StResMibIndex& resource : resources) {
            const int found = forResource(resource.strResID, [&](const CollectionRef& registered) {
                // Taken before the change, since the message below needs the previous index.
                const CollectionPtr old = registered->get();
                if (keepsMibIndex(*old)) return false;
                registered->change([&](_stPMCollectionInfo& r) {
                    r.oPMRes.strMibIndex = r.oCollectionIndex.strMibIndex = resource.strMibIndex;
                });
                // The message carries both indexes: after a change from A to B, oPMRes holds A and
                // oCollectionIndex holds B. The registered record has B in both.
                changed.push_back(changedCopy(*registered->get(), [&](auto& moved) {
                    moved.oPMRes.strMibIndex = old->oPMRes.strMibIndex; // the schedule needs the old index
                }));
                return true;
            });
            // A resource whose records all keep their index counts as not found too, because none
            // of them was changed.
            if (found > 0) continue;
            CPMSLogger::writeLog({EnLogLevel::Info}, "Resource Not Found! Res id:%s,", resource.strResID.c_str());
            result = rc::NotRegistered;
        }
    }
    notifySchedule(changed);
    return result;
}

void CMonitoringCollTaskMgr::updateCollectionHaapTrafficLimit(u32 tmplId, long double limit) {
    const std::string values = haapPlaceholderValues(limit);
    CollectionList changed;
    {
        const std::lock_guard lock(m_lock);
        // There is no index by template, so the whole map is searched. These records are passed
        // over by updateResMibIndex(), and only the index in oPMRes is replaced here.
        for (const auto& [key, collection] : m_collections) {
            if (collection->get()->uTmplID != tmplId || key.ulIndiGroupID != kHaapGroup) continue;
            collection->change([&](_stPMCollectionInfo& r) { r.oPMRes.strMibIndex = values; });
            changed.push_back(collection->get());
        }
    }
    notifySchedule(changed);
}

void CMonitoringCollTaskMgr::updateCollExportStatus(const _stPMCollectionInfo& collection) {
    const std::lock_guard lock(m_lock);
    if (const auto entry = find(collection.oCollectionIndex); entry != m_collections.end())
        entry->second->change([&](_stPMCollectionInfo& r) { r.usQDVSInstance = collection.usQDVSInstance; });
}

void CMonitoringCollTaskMgr::setTimerForCollSchedule() {
    constexpr long step = 10; // in seconds; the schedules begin at a multiple of this
    // Gives 1 to 10 seconds, never 0: at second 1007 the first tick comes after 3 seconds, at 1010
    // after 10. It is computed once so that both schedules get the same interval.
    const long first = step - CollectClock::instance().now().secs() % step;
    const std::initializer_list<ZarvoTask*> schedules{g_pSnmpCollectionSchedule.get(), g_pRTPScheduleTask.get()};
    for (ZarvoTask* const schedule : schedules)
        if (schedule && schedule->SetTaskTimeInterval(first) < 0) LogProcess::Warn("Timer Initialize failed");
}
