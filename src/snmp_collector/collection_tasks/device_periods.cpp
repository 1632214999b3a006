/*
 * Sets and clears collection periods on devices by messages to the NE or its manager. Both entry
 * points run changePeriods, which skips indicator groups that need no period, calls the given
 * change for the rest and collects the failures. SendMessagetoDWVDm builds and sends a single
 * request. The Unanswered counts live for one call of changePeriods and are shared by its
 * collections, so silent NEs delay a long list less.
 */
#include "snmp_collector/collection_tasks/device_periods.h"

#include "collect_core/collections/abnormal_collections.h"
#include "collect_core/library.h"
#include "common/result_codes.h"
#include "loggers/pms_logger.h"
#include "messages/commands.h"
#include "messages/qpmsservercollector.h"
#include "ne_gateway/ne_gateway.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/collections/CSnmpCollDBEngine.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"

#include <algorithm>
#include <map>
#include <set>

using namespace std::chrono_literals;

namespace {

// The values are the command numbers themselves, so that a cast is enough when the request is
// sent.
enum class Period : u32 { Set = cmd::SetPeriod, Clear = cmd::ClearPeriod };

// Number of unanswered requests by NE. After two, the command sends no more to the NE's manager. After two such NEs,
// it no longer waits for managers that are not responding.
using Unanswered = std::map<u32, int>;

Result SendMessagetoDWVDm(const _stPMCollectionInfo& collection, Period operation, Unanswered& unanswered) {
    const _stPMCollectionResource& resource = collection.oPMRes;
    const structCollectionIndex& key = collection.oCollectionIndex;
    DevicePtr device;
    if (const u32 code = CSnmpDeviceInfo::getInstance().getDevInfoByDevID(resource.uNeID, device)) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Get dev info Failed. dev Id:%u", resource.uNeID);
        return code;
    }
    std::shared_ptr<const StNeMgrInfo> manager;
    if (const u32 code = CSnmpCollDBEngine::getInstance().getINeMgrInfoByIndiGrpID(key.ulIndiGroupID,
                                                                                   deviceVersion(*device), manager))
        return code;
    // If the period doesn't occur in the manager's list, there is nothing to send, and this counts
    // as success.
    if (manager->strPeriodList.find(std::to_string(key.ulGranularity)) == std::string::npos) return rc::Ok;
    // Reading the count creates it with 0 for a new NE. At 2 the request fails at once, without
    // another wait.
    if (unanswered[resource.uNeID] == 2) return rc::SendFailed;

    qPMSServerCollector::QAsnPMSSetPeriodReq request;
    auto& entry = request.resourceInfo.Append();
    entry.resInfo.strFDN = entry.resInfo.strMOC = AsnOcts(key.strResID);
    entry.resInfo.neID = resource.uNeID;
    entry.resType = {{}, resource.nMainType, resource.nSubType};
    entry.indiGrpId = manager->uNeIndiGroupID;
    entry.period = key.ulGranularity;

    qPMSServerCollector::QAsnPMSSetPeriodRsp response;
    // Comparing with exactly 2 is enough, because the return above keeps a count from going
    // higher.
    const auto silent = std::ranges::count(unanswered, 2, &Unanswered::value_type::second);
    const auto ask = silent < 2 ? NEP::AskNE : NEP::AskManager;
    const u32 failure = ask(resource.uNeID, static_cast<u32>(operation), request, response, 60s);
    // Just silence is counted. An NE that answers with an error is responding, so its further
    // requests are still sent.
    if (failure == NEP::kNotAnswered) {
        CPMSLogger::writeLog({EnLogLevel::Error, rc::SendFailed},
                             "Failed to Send QAsnPMSSetPeriodReq Message to DWV !!!");
        ++unanswered[resource.uNeID];
        return rc::SendFailed;
    }
    // The exchange worked, but the device may still have refused: its own result becomes the code.
    if (failure == 0) return response.result.asUnsigned();
    CPMSLogger::writeLog({EnLogLevel::Error, failure},
                         "Failed to Send QAsnPMSSetPeriodReq. NEP::CAsnNECmd::Receive() returned error");
    return failure;
}

Result setPeriodONDevice(const _stPMCollectionInfo& collection, Unanswered& unanswered) {
    u32 neId = 0;
    // A registered collection already has its period on the device, so no message is needed.
    if (CMonitoringCollTaskMgr::getInstance().isCollectionAlreadySet(collection.oCollectionIndex, neId) == rc::Ok)
        return rc::Ok;
    u32 code = SendMessagetoDWVDm(collection, Period::Set, unanswered);
    if (code == rc::Ok) return code;
    CPMSLogger::writeLog({EnLogLevel::Error, code}, "1. Create period on device Failed");
    // A leftover period may block the new one, so it is cleared and then set once more. For a
    // silent NE, the first set raises the count to 1 and the clear to 2, and the attempt ends
    // here. For its next collection, set and clear both fail without waiting.
    if (const u32 failure = SendMessagetoDWVDm(collection, Period::Clear, unanswered)) return failure;
    code = SendMessagetoDWVDm(collection, Period::Set, unanswered);
    CPMSLogger::writeLog({EnLogLevel::Error, code}, "3. Create period on device returned error: %d",
                         static_cast<int>(code));
    return code;
}

// The data and threshold collections of a key share the device's period.
bool isNeededByOtherHalf(const _stPMCollectionInfo& collection, const std::set<structCollectionIndex>& leaving) {
    using enum EnCollectionType;
    // Compared without the instance, like the keys in leaving and the registration.
    structCollectionIndex other = withoutInstance(collection.oCollectionIndex);
    if (other.enColType != Data && other.enColType != Tca) return false;
    other.enColType = other.enColType == Data ? Tca : Data;
    // If both halves leave in the same request, neither holds back the clearing. If one stays
    // registered, the period must remain, or it would lose its data.
    return !leaving.contains(other) && CMonitoringCollTaskMgr::getInstance().isRegistered(other, other.enColType);
}

Result clearCollectionPeriod(const _stPMCollectionInfo& collection, Unanswered& unanswered) {
    // A copy, because the lookup writes the NE ID of the registered collection into it, and the
    // clear request must go to that NE. An unregistered collection has nothing to clear.
    _stPMCollectionInfo registered = collection;
    if (CMonitoringCollTaskMgr::getInstance().isCollectionAlreadySet(collection.oCollectionIndex,
                                                                     registered.oPMRes.uNeID) != rc::Ok)
        return rc::Ok;
    return SendMessagetoDWVDm(registered, Period::Clear, unanswered);
}

// change(collection, unanswered) returns a code.
template <class Change>
Result changePeriods(const CollectionList& collections, CollectionList& failed, const Change& change) {
    Unanswered unanswered;
    for (const CollectionPtr& collection : collections) {
        const structCollectionIndex& key = collection->oCollectionIndex;
        std::shared_ptr<const StIndicatorGroupInfo> group;
        // The branches lead to failed if the group is unknown or the change fails. Groups that
        // need no period and successful changes go on to the next collection.
        if (getIndicatorGroupDetailByID(key.ulIndiGroupID, group) != rc::Ok)
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "Failed to get the Indi Group Info for the collection! Res id:%s, IndiGroup ID :%u",
                                 key.strResID.c_str(), key.ulIndiGroupID);
        else if (!group->bSetPeriod || change(*collection, unanswered) == rc::Ok)
            continue;
        failed.push_back(collection);
    }
    // The caller must pass an empty list: entries that were there before would also give
    // rc::PeriodNotSet.
    return failed.empty() ? rc::Ok : rc::PeriodNotSet;
}

} // namespace

u32 checkforMendingCollection(const CollectionList& collections, CollectionList& failed) {
    AbnormalCollections abnormal;
    return changePeriods(collections, failed, [&](const _stPMCollectionInfo& collection, Unanswered& unanswered) {
        const u32 code = setPeriodONDevice(collection, unanswered);
        if (code != rc::Ok) {
            CPMSLogger::writeLog({EnLogLevel::Error, code}, "Failed to set period on the device");
            // Recorded as abnormal in addition to being returned, so the collection also appears
            // in failed.
            abnormal.add(collection, EnAbnormal::DeviceFailed, code);
        }
        return code;
    });
}

u32 checkforClearingMendingCollection(const CollectionList& collections, CollectionList& failed) {
    // Filled from the whole request before the first change, because a collection's other half may
    // come later in the list.
    std::set<structCollectionIndex> leaving;
    for (const CollectionPtr& collection : collections) leaving.insert(withoutInstance(collection->oCollectionIndex));
    return changePeriods(collections, failed, [&](const _stPMCollectionInfo& collection, Unanswered& unanswered) {
        return isNeededByOtherHalf(collection, leaving) ? Result() : clearCollectionPeriod(collection, unanswered);
    });
}
