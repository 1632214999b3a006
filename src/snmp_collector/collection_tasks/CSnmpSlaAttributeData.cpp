#include "snmp_collector/collection_tasks/CSnmpSlaAttributeData.h"

#include "data_store/query.h"
#include "loggers/pms_logger.h"

#include <algorithm>
#include <charconv>

using enum EnCollectionStatus;

namespace {

constexpr EnCollectionStatus kLeaving{5}; // the last user of a test that is being taken down

struct TestRow { // one attribute of one member
    u32 NE_ID = 0;
    std::string RES_ID, MEMBER_ID, ATTR_ID, ATTR_VALUE;
    int INSTANCE_TYPE = 0;
    std::string MIB_INDEX;
    u32 MONITOR_STATUS = 0, PERIOD_MINUTES = 0;

    auto member() const { return std::tie(NE_ID, MEMBER_ID, INSTANCE_TYPE, RES_ID); }
};

bool isAttributeId(const std::string& text) {
    int id = 0;
    std::from_chars(text.data(), text.data() + text.size(), id);
    return id > 0;
}

auto userOf(StSlaAttrInfo& test, const std::string& resId, EnCollectionType type) {
    return std::ranges::find_if(
        test.lstResInfo, [&](const StSlaResInfo& user) { return user.strResID == resId && user.enColType == type; });
}

void leave(u32& count) {
    if (count > 0) --count;
}

} // namespace

CSnmpSlaAttributeData& CSnmpSlaAttributeData::getInstance() {
    static CSnmpSlaAttributeData instance;
    return instance;
}

u32 CSnmpSlaAttributeData::updateAttrInfoByDB() {
    std::map<u32, Tests> loaded;
    StSlaAttrKey key;
    TestRow last;
    const auto add = [&] { // what the rows of one member have told
        if (key.strAttrIdList.empty()) return;
        key.strMibIndex = last.MIB_INDEX;
        key.uPeriod = last.PERIOD_MINUTES;
        StSlaAttrInfo& test = loaded[last.NE_ID][key];
        const auto type = static_cast<EnCollectionType>(last.INSTANCE_TYPE);
        const auto status = static_cast<EnCollectionStatus>(last.MONITOR_STATUS);
        if (userOf(test, last.RES_ID, type) == test.lstResInfo.end()) {
            test.lstResInfo.push_back({last.RES_ID, type, status});
            test.uActiveCount += status == Monitoring;
        }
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
    add();
    const std::lock_guard lock(m_lock);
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
    StSlaAttrKey key{.strMibIndex = resource.strMibIndex, .uPeriod = collection->oCollectionIndex.ulGranularity};
    for (const auto& [id, value] : resource.lstExtAttr) {
        if (id == "IS_DESTINATION" && value == "true") return false; // the far end of a test is always set up
        if (value.empty() || !isAttributeId(id)) continue;
        key.strAttrIdList += id + '-';
        key.strAttrValueList += value + '-';
    }
    const EnCollectionType type = collection->oCollectionIndex.enColType;

    const std::lock_guard lock(m_lock);
    Tests& tests = m_tests[resource.uNeID];
    const auto shared = std::ranges::find_if(tests, [&](const auto& entry) {
        const auto& [known, test] = entry;
        const bool isSame = known.strMibIndex == key.strMibIndex ||
                            (known.uPeriod == key.uPeriod && known.strAttrIdList == key.strAttrIdList &&
                             known.strAttrValueList == key.strAttrValueList);
        return isSame && std::ranges::any_of(test.lstResInfo, [&](const StSlaResInfo& user) {
                   return user.strResID == resource.strResID && user.enColType != type;
               });
    });
    if (shared == tests.end()) {
        tests.try_emplace(key, StSlaAttrInfo{1, {{resource.strResID, type, Monitoring}}});
        return false;
    }
    StSlaAttrInfo& test = shared->second;
    if (const auto user = userOf(test, resource.strResID, type); user != test.lstResInfo.end())
        user->enStatus = Monitoring;
    else
        test.lstResInfo.push_back({resource.strResID, type, Monitoring});
    auto joined = std::make_shared<_stPMCollectionInfo>(*collection);
    joined->oPMRes.strMibIndex = joined->oCollectionIndex.strMibIndex = shared->first.strMibIndex;
    joined->bSharedTest = true;
    collection = std::move(joined);
    return test.uActiveCount++ > 0;
}

bool CSnmpSlaAttributeData::modifyAttrInfo(EnCollectionStatus status, EnCollectionType type,
                                           const _stPMCollectionInfo& collection) {
    const std::lock_guard lock(m_lock);
    const auto tests = m_tests.find(collection.oPMRes.uNeID);
    if (tests == m_tests.end()) return false;
    const auto test = tests->second.find({.strMibIndex = collection.oPMRes.strMibIndex});
    if (test == tests->second.end()) return false;
    const auto user = userOf(test->second, collection.oPMRes.strResID, type);
    if (user == test->second.lstResInfo.end()) return false;

    u32& active = test->second.uActiveCount;
    const bool wasActive = user->enStatus == Monitoring;
    if (status == Monitoring) {
        const bool isFirst = active == 0;
        if (!wasActive) ++active;
        user->enStatus = status;
        return isFirst;
    }
    if (status == Suspended || status == Ended) {
        if (wasActive) leave(active);
        user->enStatus = status;
        return active == 0;
    }
    CPMSLogger::writeLog({EnLogLevel::Warn},
                         "CSnmpSlaAttributeData::modifyAttrInfo, Unknown command code for status change");
    return false;
}

bool CSnmpSlaAttributeData::deleteAttrInfo(const _stPMCollectionInfo& collection, Removal removal) {
    // A test is entered for its data collection. A threshold collection without an entry only read its values.
    const EnCollectionType type = collection.oCollectionIndex.enColType;
    const bool ownsUnknown = type != EnCollectionType::Tca;

    const std::lock_guard lock(m_lock);
    const auto tests = m_tests.find(collection.oPMRes.uNeID);
    if (tests == m_tests.end()) return ownsUnknown;
    const auto test = tests->second.find({.strMibIndex = collection.oPMRes.strMibIndex});
    if (test == tests->second.end()) return ownsUnknown;
    StSlaAttrInfo& info = test->second;
    const auto user = userOf(info, collection.oPMRes.strResID, type);
    if (user == info.lstResInfo.end()) return ownsUnknown;

    if (user->enStatus == Monitoring) leave(info.uActiveCount);
    if (removal == Removal::Ask && info.lstResInfo.size() == 1) {
        user->enStatus = kLeaving;
        return true;
    }
    info.lstResInfo.erase(user);
    if (info.lstResInfo.empty()) tests->second.erase(test);
    if (tests->second.empty()) m_tests.erase(tests);
    return removal == Removal::Done;
}

void CSnmpSlaAttributeData::forgetNE(u32 neId) {
    const std::lock_guard lock(m_lock);
    m_tests.erase(neId);
}
