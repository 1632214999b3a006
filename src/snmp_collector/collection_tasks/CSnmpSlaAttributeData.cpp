/*
 * Keeps a registry of the SLA tests of each NE, with the collections that use a test and the
 * number of those that are active. It is filled from the database at start, then insertAttrInfo,
 * modifyAttrInfo and deleteAttrInfo update it and tell the caller whether the device itself has to
 * act. Tests are found by MIB index, and byResource is a second index from a resource to its tests
 * that must change together with the first. m_lock guards both, and the private find relies on its
 * caller to hold it.
 */
#include "snmp_collector/collection_tasks/CSnmpSlaAttributeData.h"

#include "data_store/query.h"
#include "loggers/pms_logger.h"

#include <algorithm>
#include <charconv>
#include <utility>

using enum EnCollectionStatus;

namespace {

constexpr EnCollectionStatus kLeaving{5}; // the last collection of a test that is being deleted

struct TestRow { // an attribute of a member
    u32 NE_ID = 0;
    std::string RES_ID, MEMBER_ID, ATTR_ID, ATTR_VALUE;
    int INSTANCE_TYPE = 0;
    std::string MIB_INDEX;
    u32 MONITOR_STATUS = 0, PERIOD_MINUTES = 0;

    // The tuple holds references into the row, so it is meant for comparing on the spot. Rows with
    // the same four values describe one collection.
    auto member() const { return std::tie(NE_ID, MEMBER_ID, INSTANCE_TYPE, RES_ID); }
};

// from_chars reads leading digits and leaves id at 0 if there are none: "12" is an attribute ID,
// "0" and "IS_DESTINATION" are not.
bool isAttributeId(const std::string& text) {
    int id = 0;
    std::from_chars(text.data(), text.data() + text.size(), id);
    return id > 0;
}

auto userOf(StSlaAttrInfo& test, const std::string& resId, EnCollectionType type) {
    return std::ranges::find_if(
        test.lstResInfo, [&](const StSlaResInfo& user) { return user.strResID == resId && user.enColType == type; });
}

// The count is unsigned. Going below 0 would wrap to a huge number, and the test would seem to be
// in use for good.
void leave(u32& count) {
    if (count > 0) --count;
}

} // namespace

// Existing collections are not changed.
void CSnmpSlaAttributeData::Tests::enter(const StSlaAttrKey& key, StSlaResInfo user) {
    // Keys are compared by MIB index alone. If the index is known, the existing entry is used and
    // keeps its own attribute lists and period.
    StSlaAttrInfo& test = all[key];
    // A collection is entered once, so uActiveCount can't count it twice.
    if (userOf(test, user.strResID, user.enColType) != test.lstResInfo.end()) return;
    test.uActiveCount += user.enStatus == Monitoring;
    // Must come before the push_back, which moves the strings out of user.
    byResource.emplace(user.strResID, key.strMibIndex);
    test.lstResInfo.push_back(std::move(user));
}

CSnmpSlaAttributeData& CSnmpSlaAttributeData::getInstance() {
    static CSnmpSlaAttributeData instance;
    return instance;
}

// Joins consecutive rows of a member into one key: rows with the attributes 3 and 12 give "3-12-".
// The query must deliver the rows of a member together, or the member would be split into keys
// with partial lists.
Result CSnmpSlaAttributeData::updateAttrInfoByDB() {
    std::map<u32, Tests> loaded;
    StSlaAttrKey key;
    TestRow last;
    const auto add = [&] { // processes the rows of a member
        // True before the first row, whose member usually differs from the blank one in last, and
        // when the query returned no rows.
        if (key.strAttrIdList.empty()) return;
        key.strMibIndex = last.MIB_INDEX;
        key.uPeriod = last.PERIOD_MINUTES;
        loaded[last.NE_ID].enter(key, {last.RES_ID, static_cast<EnCollectionType>(last.INSTANCE_TYPE),
                                       static_cast<EnCollectionStatus>(last.MONITOR_STATUS)});
        key = {};
    };
    const u32 code = query("CSnmpSlaAttributeDataDAO::updateAttrInfoByDB__JoinSql", dao::no_param,
                           [&](TestRow row) {
                               if (row.member() != last.member()) add();
                               key.strAttrIdList += row.ATTR_ID + '-';
                               key.strAttrValueList += row.ATTR_VALUE + '-';
                               last = std::move(row);
                           },
                           {.failed = {rc::QueryFailed, Say::Warn, "Error in reading the PMS_TEST_PARAMETER table"},
                            .empty = {rc::Ok, Say::Warn, "Read zero entries for SLA attributes from DB"}});
    if (code != rc::Ok) return code;
    // A member is entered when the next one begins. The last has no successor, so it is entered
    // here.
    add();
    const std::lock_guard lock(m_lock);
    // merge takes over just the NEs that aren't registered yet. An NE that was entered while the
    // query ran keeps its entries, and its loaded ones are dropped.
    m_tests.merge(loaded);
    CPMSLogger::writeLog({EnLogLevel::Warn}, "CSnmpSlaAttributeData::updateAttrInfoByDB has Finished!");
    return rc::Ok;
}

bool CSnmpSlaAttributeData::insertAttrInfo(CollectionPtr& collection) {
    const _stPMCollectionResource& resource = collection->oPMRes;
    if (resource.lstExtAttr.empty()) {
        CPMSLogger::writeLog(
            {EnLogLevel::Warn},
            "CSnmpSlaAttributeData::insertAttrInfo, The Extended attribute list is Empty for Resource: %s",
            resource.strResID.c_str());
        return false;
    }
    // The lists are compared as text further down, so the order of the attributes matters: "3-12-"
    // and "12-3-" are different tests.
    StSlaAttrKey key{.strMibIndex = resource.strMibIndex, .uPeriod = collection->oCollectionIndex.ulGranularity};
    for (const auto& [id, value] : resource.lstExtAttr) {
        if (id == "IS_DESTINATION" && value == "true") return false; // the far end of a test is always created
        if (value.empty() || !isAttributeId(id)) continue;
        key.strAttrIdList += id + '-';
        key.strAttrValueList += value + '-';
    }
    const EnCollectionType type = collection->oCollectionIndex.enColType;

    const std::lock_guard lock(m_lock);
    Tests& tests = m_tests[resource.uNeID];
    // The set is sorted by resource and then by index, so this walks through the tests of the
    // resource and stops at the next resource.
    for (auto known = tests.byResource.lower_bound({resource.strResID, {}});
         known != tests.byResource.end() && known->first == resource.strResID; ++known) {
        // The iterator is used unchecked. This relies on each pair in byResource having its test
        // in all, which enter and deleteAttrInfo maintain.
        const auto place = tests.all.find({.strMibIndex = known->second});
        auto& [other, test] = *place;
        // Either the same index or the same period, attributes and values make it the same test,
        // even if the new collection carries another index.
        const bool isSame = other.strMibIndex == key.strMibIndex ||
                            (other.uPeriod == key.uPeriod && other.strAttrIdList == key.strAttrIdList &&
                             other.strAttrValueList == key.strAttrValueList);
        const bool hasOtherType = std::ranges::any_of(test.lstResInfo, [&](const StSlaResInfo& user) {
            return user.strResID == resource.strResID && user.enColType != type;
        });
        // Joining is meant for a resource's collection of another type, such as a threshold
        // collection next to the data collection.
        if (!isSame || !hasOtherType) continue;

        // Read before this collection is counted, or it would always be true.
        const bool runs = test.uActiveCount > 0;
        // Entering as Suspended lets the next lines count new and known users in the same way.
        // With one active data collection, a joining threshold collection is entered as suspended,
        // switched to Monitoring and raises the count from 1 to 2; runs stays true.
        tests.enter(other, {resource.strResID, type, Suspended});
        const auto user = userOf(test, resource.strResID, type);
        if (std::exchange(user->enStatus, Monitoring) != Monitoring) ++test.uActiveCount;
        // The caller's pointer is redirected to a copy that carries the index of the joined test.
        // The record that others may share is not edited.
        collection = changedCopy(*collection, [&](auto& joined) {
            joined.oPMRes.strMibIndex = joined.oCollectionIndex.strMibIndex = other.strMibIndex;
            joined.bSharedTest = true;
        });
        return runs;
    }
    if (!tests.all.contains(key)) tests.enter(key, {resource.strResID, type, Monitoring});
    return false;
}

// The caller must hold m_lock for as long as it uses the iterators. Nothing is returned if the NE,
// the test or the user is missing.
std::optional<CSnmpSlaAttributeData::Place> CSnmpSlaAttributeData::find(const _stPMCollectionInfo& collection,
                                                                        EnCollectionType type) {
    const auto tests = m_tests.find(collection.oPMRes.uNeID);
    if (tests == m_tests.end()) return {};
    const auto test = tests->second.all.find({.strMibIndex = collection.oPMRes.strMibIndex});
    if (test == tests->second.all.end()) return {};
    const auto user = userOf(test->second, collection.oPMRes.strResID, type);
    if (user == test->second.lstResInfo.end()) return {};
    return Place{tests, test, user};
}

bool CSnmpSlaAttributeData::modifyAttrInfo(EnCollectionStatus status, EnCollectionType type,
                                           const _stPMCollectionInfo& collection) {
    const std::lock_guard lock(m_lock);
    const auto place = find(collection, type);
    if (!place) return false;
    // Checked before anything is written, so an unknown status changes neither the user nor the
    // count.
    if (status != Monitoring && status != Suspended && status != Ended) {
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "CSnmpSlaAttributeData::modifyAttrInfo, Unknown command code for status change");
        return false;
    }
    u32& active = place->test->second.uActiveCount;
    const bool wasActive = std::exchange(place->user->enStatus, status) == Monitoring;
    if (status == Monitoring) {
        // Taken before the count goes up: the device must start the test for its first active
        // collection, not for a second one.
        const bool isFirst = active == 0;
        if (!wasActive) ++active;
        return isFirst;
    }
    if (wasActive) leave(active);
    // With two active collections, suspending one leaves 1 and returns false. Suspending the other
    // leaves 0, and the test must stop.
    return active == 0;
}

bool CSnmpSlaAttributeData::deleteAttrInfo(const _stPMCollectionInfo& collection, Removal removal) {
    const std::lock_guard lock(m_lock);
    const auto place = find(collection, collection.oCollectionIndex.enColType);
    // Tests are registered for their data collections. A threshold collection without an entry only reads the values.
    if (!place) return collection.oCollectionIndex.enColType != EnCollectionType::Tca;

    auto& [tests, test, user] = *place;
    auto& [key, info] = *test;
    if (user->enStatus == Monitoring) leave(info.uActiveCount);
    // The last user stays registered until a second call with Done removes it. If others remain,
    // the user is removed at once and false tells the caller to leave the test on the device.
    if (removal == Removal::Ask && info.lstResInfo.size() == 1) {
        user->enStatus = kLeaving;
        return true;
    }
    // Copied because the erase destroys the user, and the ID is still needed for byResource.
    const std::string resId = user->strResID;
    info.lstResInfo.erase(user);
    // Another type of the same resource may still use the test, and then the pair must stay. The
    // erase reads key, which lives in the test, so it has to come before the test is erased.
    if (std::ranges::find(info.lstResInfo, resId, &StSlaResInfo::strResID) == info.lstResInfo.end())
        tests->second.byResource.erase({resId, key.strMibIndex});
    if (info.lstResInfo.empty()) tests->second.all.erase(test);
    if (tests->second.all.empty()) m_tests.erase(tests);
    return removal == Removal::Done;
}

void CSnmpSlaAttributeData::updateResMibIndex(const std::list<StResMibIndex>& resources) {
    // Views and pointers refer to the caller's list, which outlives this call. If a resource is
    // listed twice, its last index counts.
    std::map<std::string_view, const std::string*> indexes;
    for (const StResMibIndex& resource : resources) indexes[resource.strResID] = &resource.strMibIndex;
    const std::lock_guard lock(m_lock);
    for (auto& [neId, tests] : m_tests) {
        if (std::ranges::none_of(tests.byResource, [&](const auto& one) { return indexes.contains(one.first); }))
            continue;
        // If one test moves from 7 to 8 and another from 8 to 7, renaming in place would merge
        // them. Entering the users into an empty registry avoids this and counts the active ones
        // anew.
        const Tests former = std::exchange(tests, {}); // two may exchange their indexes
        for (const auto& [test, info] : former.all)
            for (const StSlaResInfo& user : info.lstResInfo) {
                StSlaAttrKey key = test;
                // Decided for each user, so a test whose resources get different indexes is split,
                // and those without a new index keep the old one.
                if (const auto index = indexes.find(user.strResID); index != indexes.end())
                    key.strMibIndex = *index->second;
                tests.enter(key, user);
            }
    }
}

void CSnmpSlaAttributeData::forgetNE(u32 neId) {
    const std::lock_guard lock(m_lock);
    m_tests.erase(neId);
}
